-- Plays the installed VST3 in Ardour 7 without a window, saves the session, opens it again and compares two controls.
-- Ardour finds the plug-in only if ~/.config/ardour7/config has <Option name="discover-plugins-on-start" value="1"/>
-- inside <Ardour><Config>, and once this has scanned the plug-in:
-- LD_LIBRARY_PATH=/usr/lib/ardour7 /usr/lib/ardour7/ardour-vst3-scanner -f ~/.vst3/"ZARN Tovex.vst3"
-- Run with: ardour7-lua tools/ardour_check.lua
local folder = os.tmpname()
os.remove(folder)
local pulse, drive = 0, 5

AudioEngine:set_backend("None (Dummy)", "", "")
create_session(folder, "tovex", 48000)
do
  local track = Session:new_audio_track(2, 2, nil, 1, "Tovex", -1, ARDOUR.TrackMode.Normal, true):front()
  local plugin = ARDOUR.LuaAPI.new_plugin(Session, "ZARN Tovex", ARDOUR.PluginType.VST3, "")
  if plugin:isnil() then error("Ardour doesn't know the plug-in") end
  track:add_processor_by_index(plugin, 0, nil, true)
  ARDOUR.LuaAPI.set_processor_param(plugin, pulse, 0.6)
  ARDOUR.LuaAPI.set_processor_param(plugin, drive, 0.8)
  Session:request_roll(ARDOUR.TransportRequestSource.TRS_UI)
  sleep(5)
  print("played to sample", Session:transport_sample())
  Session:request_stop(false, false, ARDOUR.TransportRequestSource.TRS_UI)
  sleep(1)
  Session:save_state("")
end
collectgarbage()  -- Ardour can't close a session while Lua still refers to parts of it
close_session()

load_session(folder, "tovex")
do
  local plugin = Session:route_by_name("Tovex"):nth_plugin(0)
  print("restored", ARDOUR.LuaAPI.get_processor_param(plugin, pulse), ARDOUR.LuaAPI.get_processor_param(plugin, drive), "expected 0.6 0.8")
end
collectgarbage()
close_session()
quit()
