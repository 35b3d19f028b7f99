import { addUnseenField } from '#common/utils/unseen-field.ts';

/** A stage, a section or a cell has the focus itself, and letters begin its text. This gives it the field that an input method needs. */
export function hearInputMethod({ target }: Event): void {
  if (!(target instanceof HTMLElement) || !target.matches('[data-kind][tabindex]') || target.shadowRoot) return;
  target.attachShadow({ mode: 'open' }).append(document.createElement('slot'));
  addUnseenField(target, { takesLetters: () => true, place: () => target })();
}
