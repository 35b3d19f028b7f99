/*
 * Collects in a dialog what a model shall make and resolves to an order for it. One mutable
 * `order` object lives as long as the dialog: the controls write into it through `field`, which
 * asks for a redraw, and `form` works out from it which choices apply. `send` turns that state
 * into the result, so the place and the mode are settled only at the end.
 */
import { html, nothing } from 'lit';
import { AI_PROMPT_MAXLEN } from '#common/utils/ai.ts';
import { choice, textArea } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import type { ElementOf } from '#contract/powerups/design.ts';
import type { MediaOrder } from '#contract/powerups/video.ts';
import { availableCreditsText } from '#editor/components/base/rendering.ts';

interface Given {
  readonly kind: MediaOrder['kind'];
  /** The one that is selected. */
  readonly picture: ElementOf<'image'> | undefined;
  /** The scene plays a recording already. */
  readonly hasClip: boolean;
}

/**
 * The prompt is trimmed and has at least one character, because `send` leaves the dialog open
 * otherwise.
 */
type Order = MediaOrder & { readonly prompt: string };

const kinds = { image: 'Picture', video: 'Clip' } as const;
const places = { object: 'On the scene', scene: 'Behind everything' } as const;

/** Asks what a model is to make. Nothing when the user leaves it. */
export function askForMedia({ kind, picture, hasClip }: Given): Promise<Order | undefined> {
  const order = { kind, isNew: !picture, place: 'object' as MediaOrder['place'], prompt: picture?.prompt ?? '' };
  // A new item is added whatever its kind. Only with the given picture in use does the kind
  // matter: a video animates it, an image replaces it.
  const modeOf = (): MediaOrder['mode'] => (order.isNew ? 'add' : order.kind === 'video' ? 'animate' : 'replace');
  const send = (dialog: Dialog<Order>) => {
    const prompt = order.prompt.trim();
    if (prompt) dialog.close({ kind: order.kind, mode: modeOf(), place: order.place, prompt });
  };
  // Ties a control to one key of `order`. A previewed value counts as much as a written one, so
  // there is no draft to settle before sending.
  const field = <Key extends keyof typeof order>(dialog: Dialog<Order>, key: Key) => {
    const write = (value: (typeof order)[Key]) => {
      order[key] = value;
      dialog.redraw();
    };
    return { value: order[key], write, preview: write };
  };
  const form = (dialog: Dialog<Order>) => {
    const isFilm = order.kind === 'video';
    // What has no picture yet cannot be moved.
    const canUse = picture && (!isFilm || picture.src);
    // The choice between old and new is hidden in this case, so the state has to be set here.
    // Otherwise a picture without `src` would still lead to the mode 'animate'. The value stays
    // when the kind changes back.
    if (!canUse) order.isNew = true;
    const uses = { picture: isFilm ? 'Animate this picture' : 'In place of this one', new: isFilm ? 'A new clip' : 'Another picture' };
    const use = {
      value: order.isNew ? ('new' as const) : ('picture' as const),
      // The control deals in two words, the order in a boolean: 'new' becomes true, 'picture'
      // false.
      write: (value: keyof typeof uses) => field(dialog, 'isNew').write(value === 'new'),
    };
    const placeholder = isFilm ? 'What moves, and how the camera does' : 'What the picture shows';
    return html`<div class="qz-form">
      ${choice('What to make', field(dialog, 'kind'), kinds)}
      ${canUse ? choice('For', use, uses) : nothing}
      ${order.isNew && !isFilm ? choice('Where', field(dialog, 'place'), places) : nothing}
      ${textArea(isFilm ? 'What happens in it' : 'What it shows', field(dialog, 'prompt'), { rows: 4, maxLength: AI_PROMPT_MAXLEN, placeholder })}
      ${isFilm && hasClip ? html`<p class="qz-quiet">A scene plays one video, so the clip gets a scene of its own after this one.</p>` : nothing}
    </div>`;
  };
  const credits = availableCreditsText();
  return openDialog<Order>({
    title: 'Make with AI',
    width: 500,
    body: form,
    footer: (dialog) => html`<span class="qz-quiet qz-grow">${credits && `Costs 1 credit. ${credits}`}</span>
      <button class="qz-btn is-main is-large" ?disabled=${!order.prompt.trim()} @click=${() => send(dialog)}>Make it</button>`,
  });
}
