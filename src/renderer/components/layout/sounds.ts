const FOLDER = 'assets/sounds';
/** If the browser delays an alert sound by more than this many milliseconds, the sound is skipped. */
const MAX_DELAY_MS = 3000;

let context: AudioContext | undefined;

export function getAudioContext(): AudioContext {
  if (!context || context.state === 'closed') context = new AudioContext();
  return context;
}

/** Plays an alert sound at a volume from 0 to 1. The name may end in ".wav". */
export async function playSound(name: string, volume = 0.8): Promise<void> {
  if (!name) return;
  const sound = name.replace(/\.wav$/, '');
  try {
    await playFile(`${FOLDER}/${sound}.wav`, volume).catch(() => playFile(`${FOLDER}/${sound}.mp3`, volume));
  } catch {
    console.warn(`Som ${sound} falhou. Usando sintetizador.`, 'Nenhum arquivo de áudio encontrado');
    await playSynthSound(sound, volume);
  }
}

async function playFile(source: string, volume: number): Promise<void> {
  const audio = new Audio(source);
  audio.volume = Math.min(Math.max(volume, 0), 1);
  try {
    await audio.play();
  } catch (error) {
    // Without this pause, Chromium never frees the failed player. After 1000 of them, the page plays no more sound files.
    audio.pause();
    throw error;
  }
}

interface Tone {
  frequency: number;
  /** The seconds from the start of the first tone to the start of this one. `length` is in seconds, too. */
  start: number;
  length: number;
}

const RISING_CHORD: Tone[] = [
  { frequency: 523.25, start: 0, length: 0.4 },
  { frequency: 659.25, start: 0.1, length: 0.4 },
  { frequency: 783.99, start: 0.2, length: 0.6 },
];
const DOUBLE_CALL: Tone[] = [
  { frequency: 880, start: 0, length: 0.3 },
  { frequency: 880, start: 0.15, length: 0.4 },
];
const SHORT_TONE: Tone[] = [{ frequency: 440, start: 0, length: 0.3 }];

/** Plays a synthetic sound in place of a missing sound file. */
export async function playSynthSound(name: string, volume = 0.5): Promise<void> {
  const isOrder = name.includes('order');
  const others = name.includes('message') ? DOUBLE_CALL : SHORT_TONE;
  await play((audio, now) => {
    for (const { frequency, start, length } of isOrder ? RISING_CHORD : others) {
      const voice = addVoice(audio, isOrder ? 'sine' : 'triangle', now + start, now + start + length);
      voice.frequency.value = frequency;
      voice.gain.setValueAtTime(volume * 0.1, now + start);
      voice.gain.exponentialRampToValueAtTime(0.0001, now + start + length);
    }
  });
}

/** Plays three rising tones, which mean that a guest calls a waiter to the table. */
export const playTableChime = (): Promise<void> =>
  play((audio, now) => {
    const { frequency, gain } = addVoice(audio, 'sine', now, now + 0.8);
    frequency.setValueAtTime(659.25, now);
    frequency.setValueAtTime(880, now + 0.15);
    frequency.setValueAtTime(1046.5, now + 0.3);
    gain.setValueAtTime(0.4, now);
    gain.exponentialRampToValueAtTime(0.001, now + 0.8);
  });

async function play(tones: (audio: AudioContext, now: number) => void): Promise<void> {
  try {
    const audio = getAudioContext();
    const asked = Date.now();
    // Before the user's first click on the page, browsers play no sound, and `resume` waits for that click.
    if (audio.state === 'suspended') await audio.resume();
    if (Date.now() - asked < MAX_DELAY_MS) tones(audio, audio.currentTime);
  } catch (error) {
    console.error('[Audio] Critical synth failure:', error);
  }
}

function addVoice(audio: AudioContext, type: OscillatorType, start: number, end: number) {
  const oscillator = audio.createOscillator();
  const volume = audio.createGain();
  oscillator.connect(volume).connect(audio.destination);
  oscillator.type = type;
  oscillator.start(start);
  oscillator.stop(end);
  return { frequency: oscillator.frequency, gain: volume.gain };
}
