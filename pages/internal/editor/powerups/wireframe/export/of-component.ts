import type { WireframeScreen } from '../document/screen.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { type ExportOptions, type FrameRecord, layers } from './layers.ts';

/** A wireframe of the board as exports take it: its widgets as they lie now, and how it is drawn. */
export function screenOfComponent(
  wireframe: QZ_Wireframe_ID,
): { readonly screen: WireframeScreen; readonly options: ExportOptions } | undefined {
  const { document, wireLook: theme, text: title } = wireframe;
  if (!document || document.nodes.length === 0) return undefined;
  const screen = wireframe.arranged(document);
  const options: ExportOptions = { theme, device: screen.device, ...screen.size, title };
  return { screen, options };
}

export function exportedFrame(wireframe: QZ_Wireframe_ID): FrameRecord | undefined {
  const shown = screenOfComponent(wireframe);
  return shown && layers(shown.screen, shown.options);
}
