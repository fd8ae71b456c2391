#!/usr/bin/python3
"""Makes the real sounds that instrument_report plays: tools/real_sounds.py FOLDER

Recordings and single notes are taken from Debian's packages of sounds, which nothing else here needs:
  apt-get install --no-install-recommends python3-numpy libsndfile1 sonic-pi-samples fluid-soundfont-gm \\
    frozen-bubble-data alsa-utils
Each becomes a WAV of five bars that peaks at -6 dBFS. The last word of its name is its tempo."""
import ctypes, pathlib, struct, sys
import numpy as np

rate = 48000

# ---------------------------------------------------------------- recordings

class Format(ctypes.Structure):
    _fields_ = [('frames', ctypes.c_int64)] + [(name, ctypes.c_int) for name in
                                               ('rate', 'channels', 'format', 'sections', 'seekable')]

def recording(path):
    """Two channels at our rate."""
    library, info = ctypes.CDLL('libsndfile.so.1'), Format()
    library.sf_open.restype = ctypes.c_void_p
    file = library.sf_open(path.encode(), 0x10, ctypes.byref(info))
    if not file:
        sys.exit(f'{path} is missing: see the packages above')
    sound = np.zeros((info.frames, info.channels), np.float32)
    library.sf_readf_float(ctypes.c_void_p(file), sound.ctypes.data_as(ctypes.c_void_p), ctypes.c_int64(info.frames))
    library.sf_close(ctypes.c_void_p(file))
    # Resampled by its spectrum: a coarser method would blunt the sharp peaks of a snare.
    length = round(info.frames * rate / info.rate)
    sides = [np.fft.irfft(np.fft.rfft(sound[:, side % info.channels]), length) for side in (0, 1)]
    return np.stack(sides) * length / info.frames

sonic, alsa = '/usr/share/sonic-pi/samples/', '/usr/share/sounds/alsa/'
loops = {  # files to be joined, and which seconds of the result to keep
    'drums-amen 140':      ([sonic + 'loop_amen_full.flac'], None),
    'drums-breakbeat 126': ([sonic + 'loop_breakbeat.flac'], None),
    'drums-tabla 90':      ([sonic + 'loop_tabla.flac'], None),
    'guitar-electric 96':  ([sonic + 'guit_em9.flac'], (0, 5)),
    'mix-electronic 125':  (['/usr/share/games/frozen-bubble/snd/frozen-mainzik-1p.ogg'], (60, 72)),
    'voice-woman 84':      ([alsa + place + '.wav' for place in ('Front_Center', 'Rear_Left', 'Side_Right', 'Front_Left')], None),
}

# ---------------------------------------------------------------- played notes

def pitch_of(wave, wave_rate):
    """The period of the wave: the first lag at which it resembles itself."""
    part = wave[-8192:] - np.mean(wave[-8192:])
    likeness = np.fft.irfft(np.abs(np.fft.rfft(part, 2 * len(part))) ** 2)[:len(part) // 2]
    likeness /= np.arange(len(part), len(part) - len(likeness), -1)  # fewer samples overlap at longer lags
    start = np.argmax(likeness < 0)
    peaks = [i for i in range(start + 1, len(likeness) - 1) if likeness[i - 1] <= likeness[i] >= likeness[i + 1]]
    lag = next(i for i in peaks if likeness[i] > 0.9 * max(likeness[start:]))
    before, here, after = likeness[lag - 1:lag + 2]
    return wave_rate / (lag + 0.5 * (before - after) / (before - 2 * here + after))

class Instruments:
    """The samples of a SoundFont, looked up by the beginning of their names."""
    def __init__(self, path):
        data = pathlib.Path(path).read_bytes()
        self.samples = np.frombuffer(data, '<i2', offset=data.index(b'smpl') + 8, count=(data.rindex(b'pdta') - data.index(b'smpl')) // 2 - 16)
        head = data.rindex(b'shdr') + 8
        self.rows = [struct.unpack('<20sIIIIIBbHH', data[i:i + 46]) for i in range(head, len(data) - 45, 46)]
        self.known = {}

    def named(self, name):
        """(pitch or None for a drum, rate, side or None, wave, loop) of each sample."""
        if name not in self.known:
            self.known[name] = found = []
            for title, start, end, loop, loop_end, sample_rate, _, _, _, kind in self.rows:
                title = title.split(b'\0')[0].decode('latin1')
                if not title.startswith(name): continue
                wave = self.samples[start:end].astype(np.float64) / 32768
                side = {4: 0, 2: 1}.get(kind, {'L': 0, 'R': 1}.get(title[-1]) if name == 'Strings' else None)
                hz = pitch_of(wave[:loop_end - start], sample_rate) if loop - start > 8 else None
                found.append((hz, sample_rate, side, wave, (loop - start, loop_end - start)))
        return self.known[name]

    def play(self, name, bpm, notes, vibrato=0.0, release=0.08):
        """Four bars and two beats of notes (beat, length in beats, key, velocity)."""
        beat = 60 / bpm * rate
        out = np.zeros((2, int(18 * beat)))
        for start, length, key, velocity in notes:
            wanted = 440 * 2 ** ((key - 69) / 12)
            for side in (0, 1):
                fitting = [s for s in self.named(name) if s[2] in (side, None)]
                hz, sample_rate, _, wave, (loop, loop_end) = min(fitting, key=lambda s: abs(np.log((s[0] or 1) / wanted)))
                count = int(length * beat + release * rate) if hz else int(len(wave) * rate / sample_rate) - 2
                seconds = np.arange(count) / rate
                bend = 2 ** (vibrato / 1200 * np.minimum(1, seconds / 0.4) * np.sin(2 * np.pi * 5.2 * seconds))
                at = np.cumsum((wanted / hz if hz else 1) * sample_rate / rate * bend)
                if hz: at = np.where(at < loop_end, at, loop + (at - loop) % (loop_end - loop))
                shape = np.minimum(1, np.minimum(seconds / 0.005, (count / rate - seconds) / release)) if hz else 1
                begin = int(start * beat)
                sound = velocity / 127 * shape * np.interp(at, np.arange(len(wave)), wave)
                out[side, begin:begin + count] += sound[:out.shape[1] - begin]
        return out

# Four bars of Am7, F, C and G
chords, roots = [(57, 60, 64, 67), (53, 57, 60, 64), (55, 60, 64, 67), (55, 59, 62, 67)], [33, 29, 36, 31]
held = [(4 * bar, 4, key, 92) for bar in range(4) for key in chords[bar]]
comped = [(4 * bar + beat, 0.9, key, 96 - accent) for bar in range(4) for beat, accent in ((0, 0), (1.5, 12), (2.5, 12))
          for key in chords[bar]]
walked = [(4 * bar + 0.5 * step, 0.45, roots[bar] + interval, 104) for bar in range(4)
          for step, interval in enumerate((0, 0, 12, 0, 7, 0, 12, 10))]
tune = [(0, 1.5, 76, 96), (1.5, 0.5, 74, 96), (2, 2, 72, 96), (4, 1, 69, 96), (5, 3, 72, 96), (8, 1.5, 79, 96),
        (9.5, 0.5, 76, 96), (10, 2, 74, 96), (12, 3, 71, 96), (15, 1, 74, 96)]
def moved(notes, semitones):
    return [(start, length, key + semitones, velocity) for start, length, key, velocity in notes]
drums = {'Std Kick(': (118, (0, 1.5, 2)), 'Power Snare 1': (112, (1, 3)), '808 Closed': (40, (0, 0.5, 1, 1.5, 2, 2.5, 3)),
         '808 Open Hat': (24, (3.5,))}
def beat(bank, bpm):
    return sum(bank.play(name, bpm, [(4 * bar + place, 0, 60, velocity) for bar in range(4) for place in places])
               for name, (velocity, places) in drums.items())
def band(bank, bpm):
    return (0.7 * beat(bank, bpm) + 0.7 * bank.play('Finger Bass', bpm, walked) + 0.3 * bank.play('Strings', bpm, held) +
            0.4 * bank.play('Tenor', bpm, moved(tune, -12), 15))

pieces = {
    'drums-rock 104':   beat,
    'bass-finger 104':  lambda bank, bpm: bank.play('Finger Bass', bpm, walked),
    'piano 96':         lambda bank, bpm: bank.play('P200 Piano', bpm, comped, release=0.15),
    'guitar-nylon 119': lambda bank, bpm: bank.play('Nylon', bpm, comped, release=0.15),
    'strings 90':       lambda bank, bpm: bank.play('Strings', bpm, held, release=0.2),
    'choir 90':         lambda bank, bpm: bank.play('Ahh Choir', bpm, held, release=0.2),
    'violin 100':       lambda bank, bpm: bank.play('Violin', bpm, tune, 20),
    'saxophone 100':    lambda bank, bpm: bank.play('Tenor', bpm, moved(tune, -12), 10),
    'clarinet 100':     lambda bank, bpm: bank.play('Clarinet', bpm, moved(tune, -9)),
    'recorder 100':     lambda bank, bpm: bank.play('Recorder', bpm, moved(tune, 5)),
    'flute 100':        lambda bank, bpm: bank.play('Flute', bpm, tune, 12),
    'flute-low 100':    lambda bank, bpm: bank.play('Flute', bpm, moved(tune, -9), 12),
    'flute-pan 100':    lambda bank, bpm: bank.play('pan flute', bpm, moved(tune, 9)),
    'mix-band 104':     band,
}

# ---------------------------------------------------------------- sounds by formula

def overtones(bpm, notes, gain_of):
    """`gain_of` gives the gain of a frequency at a time, in seconds from the start of the note."""
    length = 60 / bpm * rate
    out = np.zeros(int(16 * length))
    for start, beats, key, velocity in notes:
        seconds = np.arange(int(beats * length)) / rate
        hz = 440 * 2 ** ((key - 69) / 12) * (1 + 0.01 * np.minimum(1, seconds / 0.4) * np.sin(2 * np.pi * 5.2 * seconds))
        phase = 2 * np.pi * np.cumsum(hz) / rate
        shape = velocity / 127 * np.minimum(1, np.minimum(seconds / 0.02, (seconds[-1] - seconds) / 0.03))
        begin = int(start * length)
        for k in range(1, int(9000 / max(hz)) + 1):
            out[begin:begin + len(seconds)] += shape / k * np.imag(gain_of(k * hz, seconds, start) * np.exp(1j * k * phase))
    return np.stack([out, out])

def resonance(hz, centre, width):
    return 1 / (1 - (hz / centre) ** 2 + 1j * hz * width / centre ** 2)
def sung(hz, seconds, start):  # a man's vowels, a different one for each note
    formants = [(730, 1090, 2440), (270, 2290, 3010), (570, 840, 2410), (530, 1840, 2480), (300, 870, 2240)][int(2 * start) % 5]
    return np.prod([resonance(hz, centre, 90 + 0.03 * centre) for centre in formants], axis=0)
def acid(hz, seconds, start):
    return resonance(hz, 250 + 2200 * np.exp(-seconds / 0.09), 120 + 300 * np.exp(-seconds / 0.09))

formulas = {
    'voice-man 100':  lambda bpm: overtones(bpm, moved(tune, -26), sung),
    'bass-acid 125':  lambda bpm: overtones(bpm, moved(walked, 7), acid),
}

# ----------------------------------------------------------------

def write(path, sound):
    """Repeats the sound for five bars."""
    count = int(5 * 240 / float(path.stem.split()[-1]) * rate)
    sound = np.tile(sound, -(-count // sound.shape[1]))[:, :count]
    data = (sound * (10 ** (-6 / 20) / np.max(np.abs(sound)))).T.astype('<f4').tobytes()
    path.write_bytes(b'RIFF' + struct.pack('<I', 36 + len(data)) + b'WAVEfmt ' +
                     struct.pack('<IHHIIHH', 16, 3, 2, rate, 8 * rate, 8, 32) + b'data' + struct.pack('<I', len(data)) + data)

if len(sys.argv) != 2:
    sys.exit('usage: real_sounds.py FOLDER')
folder = pathlib.Path(sys.argv[1])
folder.mkdir(parents=True, exist_ok=True)
for name, (files, seconds) in loops.items():
    sound = np.concatenate([part / np.max(np.abs(part)) for part in map(recording, files)], axis=1)
    write(folder / (name + '.wav'), sound[:, slice(*[s * rate for s in seconds])] if seconds else sound)
bank = Instruments('/usr/share/sounds/sf2/FluidR3_GM.sf2')
for name, play in pieces.items():
    bpm = float(name.split()[-1])
    played, length = play(bank, bpm), int(16 * 60 / bpm * rate)
    played[:, :played.shape[1] - length] += played[:, length:]  # the tail rings on at the start of the next round
    write(folder / (name + '.wav'), played[:, :length])
for name, make in formulas.items():
    write(folder / (name + '.wav'), make(float(name.split()[-1])))
