import { html, type TemplateResult } from 'lit';
import { until } from 'lit/directives/until.js';
import { isFontNamed, quotedFamily, uploadOf, whenSheetReady } from './local-fonts.ts';
import type { SampleOrder } from './sample-worker.ts';
import { fetchWebFaces } from './web-fonts.ts';

let worker: Worker | undefined;
/** By their family, or the upload: another file may come by the same name. */
const samples = new Map<unknown, Promise<TemplateResult>>();

/**
 * The name of a family in its own letters, for a list to choose from. With each family that the page hears of, the browser lays out all its texts
 * anew, so those that it has not heard of yet come as pictures of the name.
 */
export function fontSample(family: string): unknown {
  const written = html`<span class="qz-clip" style="font-family: ${quotedFamily(family)}, sans-serif">${family}</span>`;
  if (isFontNamed(family)) return written;
  const source = uploadOf(family) ?? family;
  let sample = samples.get(source);
  if (!sample) {
    sample = drawSample(family).then((picture) => {
      if (picture) return html`<span class="qz-clip qz-sample" style="--sample: url(${URL.createObjectURL(picture)})">${family}</span>`;
      // It may ship with the window or be the system's.
      void whenSheetReady(family).then((isThere) => isThere || samples.delete(source));
      return written;
    });
    samples.set(source, sample);
  }
  return until(sample, written);
}

async function drawSample(family: string): Promise<Blob | undefined> {
  const file = await uploadOf(family)?.().catch(() => undefined);
  const url = file && URL.createObjectURL(new Blob([file]));
  const faces = url ? [{ url, weight: '400', style: 'normal' }] : await fetchWebFaces(family).catch(() => []);
  if (faces.length === 0) return undefined;
  worker ??= new Worker(new URL('./sample-worker.ts', import.meta.url), { type: 'module' });
  const { port1: ours, port2: theirs } = new MessageChannel();
  const drawn = new Promise<Blob | undefined>((resolve) => {
    ours.onmessage = ({ data }) => resolve(data);
  });
  worker.postMessage({ family, font: quotedFamily(family), faces, scale: devicePixelRatio } satisfies SampleOrder, [theirs]);
  return drawn.finally(() => {
    ours.close();
    if (url) URL.revokeObjectURL(url);
  });
}
