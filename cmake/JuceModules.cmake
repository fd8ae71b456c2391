# JUCE compiled once. The modules are linked PRIVATE, so that their sources are built here and nowhere else; a target
# that links juce_modules gets the include paths and definitions that the modules were built with.
find_package(JUCE CONFIG REQUIRED)

add_library(juce_modules STATIC)
set(juceParts juce_audio_basics juce_audio_devices juce_audio_formats juce_audio_processors juce_audio_utils
    juce_core juce_data_structures juce_dsp juce_events juce_graphics juce_gui_basics juce_gui_extra)
list(TRANSFORM juceParts PREPEND juce:: OUTPUT_VARIABLE juceTargets)
target_link_libraries(juce_modules PRIVATE ${juceTargets} juce::juce_recommended_config_flags)
target_compile_definitions(juce_modules
  PUBLIC
    JUCE_WEB_BROWSER=0 JUCE_USE_CURL=0 JUCE_USE_FLAC=0 JUCE_USE_OGGVORBIS=0 JUCE_USE_OPUS=0 JUCE_USE_WEBP=0
    JUCE_VST3_CAN_REPLACE_VST2=0 JUCE_PLUGINHOST_VST3=1 JUCE_STRICT_REFCOUNTEDPOINTER=1 JUCE_DISPLAY_SPLASH_SCREEN=0
    JUCE_REPORT_APP_USAGE=0 JUCE_GLOBAL_MODULE_SETTINGS_INCLUDED=1
  INTERFACE $<TARGET_PROPERTY:juce_modules,COMPILE_DEFINITIONS>)
target_include_directories(juce_modules SYSTEM INTERFACE $<TARGET_PROPERTY:juce_modules,INCLUDE_DIRECTORIES>)
if(TOVEX_SANITIZE MATCHES thread)  # the sanitizer has to see how JUCE's threads start and end
  target_compile_options(juce_modules PRIVATE -fsanitize=thread)
endif()
if(CMAKE_SYSTEM_NAME STREQUAL "Linux" OR MINGW)  # Debian's JUCE doesn't include its own copies
  find_package(PNG REQUIRED)
  find_package(JPEG REQUIRED)
  find_package(ZLIB REQUIRED)
  find_package(Threads REQUIRED)
  target_link_libraries(juce_modules PUBLIC PNG::PNG JPEG::JPEG ZLIB::ZLIB Threads::Threads ${CMAKE_DL_LIBS})
endif()
