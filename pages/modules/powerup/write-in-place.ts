import { html, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';

export interface Writing {
  readonly label: string;
  /** What the field starts with. Later drawings leave its text alone. */
  readonly text: string;
  /** With the trimmed text, when it is another one. */
  readonly write: (text: string) => void;
  /** What is written for an empty field; without it nothing is. */
  readonly whenEmpty?: string;
  readonly end: () => void;
  /** Enter writes, and leaves the field open and empty for the next text. */
  readonly repeats?: boolean;
}

const firstTexts = new WeakMap<Element, string>();

/** A field that takes the focus as it appears. Enter and leaving it keep the text, Escape does not. */
export function writeInPlace({ label, text, write, end, whenEmpty = '', repeats = false }: Writing): TemplateResult {
  const start = (field?: Element) => {
    if (!(field instanceof HTMLInputElement) || firstTexts.has(field)) return;
    firstTexts.set(field, text);
    field.value = text;
    queueMicrotask(() => field.select());
    queueMicrotask(() => field.focus({ preventScroll: true }));
  };
  const commit = (field: HTMLInputElement) => {
    const [first, written] = [firstTexts.get(field) ?? '', field.value.trim() || whenEmpty];
    field.value = first;
    if (written && written !== first) write(written);
  };
  const press = (event: KeyboardEvent) => {
    const field = event.currentTarget as HTMLInputElement;
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Enter' && !repeats && !text && !whenEmpty && !field.value.trim()) return;
    const goesOn = repeats && event.key === 'Enter' && field.value.trim() !== '';
    if (event.key === 'Escape') field.value = firstTexts.get(field) ?? '';
    commit(field);
    if (!goesOn) field.blur();
  };
  const leave = ({ currentTarget }: Event) => {
    // A drawing that only moves the field gives it the focus back.
    queueMicrotask(() => {
      if (document.hasFocus() && document.activeElement === currentTarget) return;
      commit(currentTarget as HTMLInputElement);
      end();
    });
  };
  return html`<input class="powerup-writing" aria-label=${label} placeholder=${label} ${ref(start)} @keydown=${press} @blur=${leave} />`;
}
