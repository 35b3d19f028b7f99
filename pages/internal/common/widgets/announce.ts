import { floatingParent } from './dialog.ts';

let region: HTMLElement | undefined;
let waiting: ReturnType<typeof setTimeout> | undefined;
let clearing: ReturnType<typeof setTimeout> | undefined;
/** In milliseconds. Of words that come along with their region, many readers say nothing. */
const noticed = 100;
/** In milliseconds. Words that stay would be read once more when a dialog over them has closed. */
const lasting = 10_000;

/** Announces to a screen reader what others see. */
export function announce(text: string): void {
  if (!region) {
    region = document.createElement('div');
    region.className = 'qz-unseen';
    region.role = 'status';
  }
  const { textContent: last } = region;
  const parent = floatingParent();
  const isNew = region.parentElement !== parent;
  if (isNew) {
    region.textContent = '';
    parent.append(region);
  }
  clearTimeout(waiting);
  clearTimeout(clearing);
  clearing = setTimeout(() => region?.replaceChildren(), lasting);
  // The same words again are no change, of which a reader would hear.
  const say = () => Object.assign(region as HTMLElement, { textContent: text === last ? `${text}\u00a0` : text });
  if (isNew) waiting = setTimeout(say, noticed);
  else say();
}
