#!/usr/bin/env python3
"""Makes the real sounds that instrument_report listens to: tools/real_sounds.py FOLDER

Loops, lines, chords, songs and voices from Debian packages, which nothing else here needs:
  apt-get install --no-install-recommends sox libsox-fmt-all sonic-pi-samples lmms-common supercollider-common \\
    alsa-utils frozen-bubble-data fluidsynth fluid-soundfont-gm espeak-ng
Each becomes a WAV of five bars that peaks at -6 dBFS. The last word of its name is its tempo."""
import pathlib, struct, subprocess, sys, tempfile

sonic, lmms, alsa = '/usr/share/sonic-pi/samples/', '/usr/share/lmms/samples/', '/usr/share/sounds/alsa/'
loops = {  # files, one after the other, and where to cut them
    'drums-amen 140':      ([sonic + 'loop_amen_full.flac'], []),
    'drums-breakbeat 126': ([sonic + 'loop_breakbeat.flac'], []),
    'drums-909 121.5':     ([lmms + 'beats/909beat01.ogg'], []),
    'drums-tabla 90':      ([sonic + 'loop_tabla.flac'], []),
    'bass-acid 124.7':     ([lmms + 'bassloops/tb303_01.ogg'], []),
    'guitar-electric 96':  ([sonic + 'guit_em9.flac'], ['trim', '0', '5']),
    'guitar-latin 119.3':  ([lmms + 'latin/latin_guitar03.ogg'], []),
    'mix-electronic 125':  (['/usr/share/games/frozen-bubble/snd/frozen-mainzik-1p.ogg'], ['trim', '60', '12']),
    'voice-radio 112':     (['/usr/share/SuperCollider/sounds/a11wlk01.wav'], []),
    'voice-woman 84':      ([alsa + place + '.wav' for place in ('Front_Center', 'Rear_Left', 'Side_Right', 'Front_Left')], []),
}
speech = 'Put your hands up in the air. Listen to the rhythm, listen to the night. We are never going home.'

# Four bars of Am7, F, C and G as (beat, length in beats, key, velocity)
chords = [(57, 60, 64, 67), (53, 57, 60, 64), (55, 60, 64, 67), (55, 59, 62, 67)]
roots = [33, 29, 36, 31]
def held(velocity):
    return [(4 * bar, 4, key, velocity) for bar in range(4) for key in chords[bar]]
def comped(velocity):
    return [(4 * bar + beat, 0.9, key, velocity - accent) for bar in range(4)
            for beat, accent in ((0, 0), (1.5, 12), (2.5, 12)) for key in chords[bar]]
def walked(velocity):
    return [(4 * bar + 0.5 * step, 0.45, roots[bar] + interval, velocity) for bar in range(4)
            for step, interval in enumerate((0, 0, 12, 0, 7, 0, 12, 10))]
drums = [(4 * bar + beat, 0.2, key, velocity) for bar in range(4) for key, velocity, beats in
         ((36, 118, (0, 1.5, 2)), (38, 112, (1, 3)), (42, 80, (0, 0.5, 1, 1.5, 2, 2.5, 3)), (46, 84, (3.5,))) for beat in beats]
tune = [(0, 1.5, 76, 96), (1.5, 0.5, 74, 96), (2, 2, 72, 96), (4, 1, 69, 96), (5, 3, 72, 96),
        (8, 1.5, 79, 96), (9.5, 0.5, 76, 96), (10, 2, 74, 96), (12, 3, 71, 96), (15, 1, 74, 96)]
pieces = {  # (General MIDI program, channel, notes)
    'drums-rock 104':  [(0, 9, drums)],
    'bass-finger 104': [(33, 0, walked(104))],
    'piano 96':        [(0, 0, comped(96))],
    'strings 90':      [(48, 0, held(92))],
    'violin 100':      [(40, 0, tune)],
    'choir 90':        [(52, 0, held(96))],
    'mix-band 104':    [(0, 9, drums), (33, 0, walked(100)), (27, 1, comped(84)), (4, 2, held(70)), (66, 3, tune)],
}

def midi_file(bpm, parts):
    ticks = 480
    events = [(0, 0, b'\xff\x51\x03' + struct.pack('>I', round(60e6 / bpm))[1:])]  # tick, order within it, message
    for program, channel, notes in parts:
        events.append((0, 0, bytes([0xc0 | channel, program])))
        for start in (0, 16):
            for beat, length, key, velocity in notes:
                events.append((round((start + beat) * ticks), 2, bytes([0x90 | channel, key, velocity])))
                events.append((round((start + beat + length - 0.02) * ticks), 1, bytes([0x80 | channel, key, 0])))
    track, last = b'', 0
    for tick, _, message in sorted(events):
        track += bytes([0x80 | tick - last >> 7, tick - last & 127]) + message
        last = tick
    track += b'\0\xff\x2f\0'
    return b'MThd' + struct.pack('>IHHH', 6, 0, 1, ticks) + b'MTrk' + struct.pack('>I', len(track)) + track

def run(*command):
    subprocess.run([str(word) for word in command], check=True, stdout=subprocess.DEVNULL, stderr=subprocess.PIPE)

def finish(source, target, cut=()):
    seconds = 5 * 240 / float(target.stem.split()[-1])
    run('sox', source, '-b', 24, target, *cut, 'rate', '-v', 48000, 'repeat', 20, 'trim', 0, seconds, 'gain', '-n', -6)

if len(sys.argv) != 2:
    sys.exit('usage: real_sounds.py FOLDER')
folder = pathlib.Path(sys.argv[1])
folder.mkdir(parents=True, exist_ok=True)
with tempfile.TemporaryDirectory() as place:
    raw, song = pathlib.Path(place) / 'raw.wav', pathlib.Path(place) / 'song.mid'
    for name, (files, cut) in loops.items():
        run('sox', '--norm=-1', *files, '-c', 2, '-b', 24, raw)
        finish(raw, folder / (name + '.wav'), cut)
    for name, parts in pieces.items():
        song.write_bytes(midi_file(float(name.split()[-1]), parts))
        run('fluidsynth', '-ni', '-q', '-g', 0.5, '-r', 48000, '-F', raw, '/usr/share/sounds/sf2/FluidR3_GM.sf2', song)
        finish(raw, folder / (name + '.wav'))
    run('espeak-ng', '-v', 'en-us+m3', '-s', 150, '-w', song, speech)
    run('sox', '-t', 'wav', song, '-c', 2, raw)
    finish(raw, folder / 'voice-robot 100.wav')
