let audioCtx: AudioContext | undefined;

/** Plays the soft tone of a warning, or the three of the chime. */
export function playSound(isWarning: boolean): void {
  try {
    audioCtx ??= new AudioContext();
    if (audioCtx.state === 'suspended') void audioCtx.resume();
    for (const [index, frequency] of (isWarning ? [660] : [523.25, 659.25, 783.99]).entries()) {
      const start = audioCtx.currentTime + 0.18 * index;
      const tone = new OscillatorNode(audioCtx, { type: 'sine', frequency });
      const volume = new GainNode(audioCtx);
      volume.gain.setValueAtTime(0.0001, start);
      volume.gain.exponentialRampToValueAtTime(isWarning ? 0.08 : 0.2, start + 0.02);
      volume.gain.exponentialRampToValueAtTime(0.0001, start + 0.5);
      tone.connect(volume).connect(audioCtx.destination);
      tone.start(start);
      tone.stop(start + 0.55);
    }
  } catch (error) {
    console.error('Could not play timer sound:', error);
  }
}
