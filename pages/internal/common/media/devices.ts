/**
 * Camera and microphone for as long as `lifetime` lasts: its end releases them, also when they are only granted afterwards.
 * Rejects when they are refused or missing, and when the lifetime has ended meanwhile.
 */
export async function openDevices(constraints: MediaStreamConstraints, lifetime: AbortSignal): Promise<MediaStream> {
  const stream = await navigator.mediaDevices.getUserMedia(constraints);
  const release = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  if (lifetime.aborted) release();
  lifetime.throwIfAborted();
  lifetime.addEventListener('abort', release, { once: true });
  return stream;
}

/** The reason why `openDevices` has failed, in words for the user. `devices` is such as "microphone". */
export function deviceProblem(error: unknown, devices: string): string {
  const { name } = error as DOMException;
  if (name === 'NotAllowedError') return `Quazel may not use the ${devices}.`;
  return name === 'NotFoundError' ? `No ${devices} was found.` : `The ${devices} could not be started.`;
}

/** Reports with every frame how loud a stream is, from 0 to 1. */
export function followLevel(stream: MediaStream, lifetime: AbortSignal, hear: (level: number) => void): void {
  // At the microphone's own rate, so that what is recorded is not resampled.
  const context = new AudioContext({ sampleRate: 48_000 });
  lifetime.addEventListener('abort', () => void context.close(), { once: true });
  const analyser = new AnalyserNode(context, { fftSize: 256, smoothingTimeConstant: 0.8 });
  context.createMediaStreamSource(stream).connect(analyser);
  const bins = new Uint8Array(analyser.frequencyBinCount);
  const measure = () => {
    if (lifetime.aborted) return;
    analyser.getByteFrequencyData(bins);
    hear(Math.min(1, bins.reduce((sum, bin) => sum + bin, 0) / bins.length / 64));
    requestAnimationFrame(measure);
  };
  measure();
}
