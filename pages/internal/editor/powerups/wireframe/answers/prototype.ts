/*
 * Turns frames into a request for an interactive prototype. Frames that yield no source are
 * dropped first, then the user is asked for a prompt unless the caller brought options, and the
 * kept frames themselves, not their sources, go to the AI manager. For a wireframe,
 * prototypeSource builds a source from its page, its look and an outline in words.
 */
import { html } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { textArea } from '#common/widgets/controls.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import type { LookSpec, WireframeNode } from '#contract/powerups/wireframe.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { TITLEBAR } from '../../base/TitleBar.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { pageIn } from './prompts.ts';
import { toldScreen } from './told-screen.ts';

export interface PrototypeSource {
  readonly title: string;
  readonly width: number;
  readonly height: number;
  /** The widgets with their words, line by line. */
  readonly outline: string;
  readonly wireframe: LookSpec & { readonly nodes: readonly WireframeNode[]; readonly device: string; readonly origin: string };
}

export interface PrototypeOptions {
  /** How it shall behave or look. */
  readonly prompt?: string;
}

export function prototypeSource(wireframe: QZ_Wireframe_ID): PrototypeSource | undefined {
  const page = pageIn(wireframe);
  const { width, height, device, wireLook } = wireframe;
  const told = toldScreen(wireframe)?.widgets ?? [];
  // Empty parts drop out before joining: a button with the text "Save" and no items gives "button:
  // Save", a list without text but with items A and B gives "list: A | B".
  const outline = told.map(({ widget, text, items }) => `${widget}: ${[text, items.join(' | ')].filter(Boolean).join(' | ')}`).join('\n');
  // Undefined when there is no page. The accent comes after the spread look, so it wins over one
  // in there.
  return (
    page && {
      title: wireframe.getFrameTitle(),
      width,
      height: height - TITLEBAR,
      outline,
      // Pictures are named by their path.
      wireframe: { nodes: page.nodes, device, ...wireLook, accent: wireframe.wireAccent, origin: location.origin },
    }
  );
}

/** Makes a prototype of frames. Any frame takes part that has a source, whatever its kind. */
export async function convertToPrototype(frames: readonly QZ_Component[], options?: PrototypeOptions): Promise<void> {
  // Called on the frame itself so that the method keeps its "this"; a frame without the method
  // gives undefined and is filtered out.
  const sourceOf = (frame: QZ_Component) => (frame as { getPrototypeSource?(): unknown }).getPrototypeSource?.();
  const kept = frames.filter(sourceOf);
  const maker = globalThis.qz_main?.editorController?.aiManagerController;
  if (!maker?.makePrototypeFromSelection) return;
  if (kept.length === 0) {
    display_ActionIndicator('Add some widgets to the wireframe first');
    return;
  }
  const asked = kept.length > 1 ? `these ${kept.length} wireframes` : 'this wireframe';
  const title = `Convert ${asked} into an interactive prototype`;
  const chosen = options ?? (await askHow(title));
  // Only cancelling stops here, since an empty prompt still arrives as an object. The request is
  // not awaited, so this function settles before it ends.
  if (chosen) void maker.makePrototypeFromSelection(null, kept, chosen);
}

/** Nothing when the user cancels. */
function askHow(title: string): Promise<PrototypeOptions | undefined> {
  let prompt = '';
  const write = (text: string) => {
    prompt = text;
  };
  return openDialog<PrototypeOptions>({
    title,
    width: 460,
    body: () => textArea('Prompt', { value: prompt, write }, { placeholder: 'Optional: how the prototype should behave or look' }),
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" @click=${() => dialog.close({ prompt: prompt.trim() })}>Convert</button>`,
  });
}
