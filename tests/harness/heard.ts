import type { Page } from 'playwright';

/** The loudest pitch, to 50 Hz, in two seconds of what a window plays of somebody in the meeting: 0 for silence, and nothing unless their sound arrives. */
export const heard = (page: Page, name = 'Ada') =>
  page.evaluate(async (name) => {
    const widget = qz_main.videoChatController?.meetingController;
    const peer = widget?.roster?.peers.find(({ displayName }) => displayName.startsWith(name));
    const { srcObject: stream, paused } = (peer && widget?.tileFor(peer.clientid).audio) ?? {};
    if (!(stream instanceof MediaStream) || paused) return undefined;
    const context = new AudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 4096, smoothingTimeConstant: 0 });
    context.createMediaStreamSource(stream).connect(analyser);
    const bins = new Float32Array(analyser.frequencyBinCount);
    let loudest = { level: -75, bin: 0 };
    while (context.currentTime < 2) {
      await new Promise((resolve) => setTimeout(resolve, 40));
      analyser.getFloatFrequencyData(bins);
      const level = Math.max(...bins);
      if (level > loudest.level) loudest = { level, bin: bins.indexOf(level) };
    }
    await context.close();
    return Math.round((loudest.bin * context.sampleRate) / 4096 / 50) * 50;
  }, name);
