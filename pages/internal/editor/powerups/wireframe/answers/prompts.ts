import { decoded } from '#contract/decoded.ts';
import type { WireframePage, WireframeSize } from '#contract/powerups/wireframe.ts';
import { convertPrompt } from '#editor/components/base/GeneratingToolbar.ts';
import { TITLEBAR } from '../../base/TitleBar.ts';
import { deviceOr, inset } from '../drawing/devices.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';

/** What other programs must keep to when they write a changed screen. */
const EDIT_CONTRACT =
  'Return the complete wireframe as one JSON object with the same fields. Keep the "id", "type", "x", "y", "w", "h" and "props" of every widget that the prompt does not speak of, use only widget types and props that the data or the widget catalogue has, give each new widget an "id" of its own, and let no widget cover another one.';

/** The room inside the device's bars. */
function roomOf({ device, width, height }: QZ_Wireframe_ID): WireframeSize {
  const { l, t, r, b } = inset(deviceOr(device));
  return { w: width - l - r, h: height - TITLEBAR - t - b };
}

/** The room for a screen, with 0 for a side that may take any length. */
export function screenSize(wireframe: QZ_Wireframe_ID): WireframeSize {
  const mode = wireframe.getSizeMode();
  if (mode === 'free') return { w: 0, h: 0 };
  const { w, h } = roomOf(wireframe);
  return { w, h: mode === 'scroll' ? 0 : h };
}

export function sizeConstraint(wireframe: QZ_Wireframe_ID): string {
  const { w, h } = roomOf(wireframe);
  const mode = wireframe.getSizeMode();
  if (mode === 'fit')
    return `The screen is fixed at ${w}x${h} and does not scroll: keep "w" at ${w}, "h" at ${h}, and every widget inside it.`;
  return mode === 'scroll' ? `The screen is fixed at ${w} wide and scrolls down: keep "w" at ${w}.` : '';
}

/** The screen with all places, for programs that can take so much. What cannot be read comes as it is stored. */
export function wireframeAIData(wireframe: QZ_Wireframe_ID): string {
  const { data, document, device, text: title } = wireframe;
  if (!data || !document) return decoded(data);
  const { nodes } = wireframe.arranged(document);
  return JSON.stringify({ device, ...roomOf(wireframe), nodes, ...(title && { title }) });
}

export function wireframeModifyPrompt(wireframe: QZ_Wireframe_ID, prompt: string): string {
  const size = sizeConstraint(wireframe);
  return `Modify this current wireframe with this prompt: '${prompt}'. Here is the existing wireframe data (extract the data from this json): '${wireframeAIData(wireframe)}'. ${EDIT_CONTRACT}${size && ` ${size}`} `;
}

export const wireframeConversionPrompt = (wireframe: QZ_Wireframe_ID, prompt: string, toCompName: string): string =>
  convertPrompt(
    prompt,
    toCompName,
    'wireframe',
    wireframeAIData(wireframe),
    'a UI screen of typed widgets with px positions and their text props; ',
  );

/** The screen of a wireframe with its size; nothing for one without widgets. */
export function pageIn(wireframe: QZ_Wireframe_ID): (WireframePage & WireframeSize) | undefined {
  try {
    const page = JSON.parse(wireframeAIData(wireframe));
    return page?.nodes?.length > 0 ? page : undefined;
  } catch {
    return undefined;
  }
}
