import { comesFrom, isTextField, targetOf } from '#common/utils/focus.ts';
import { addUnseenField } from '#common/utils/unseen-field.ts';
import type { Enterable } from './Enterable.ts';

/** What takes a press at once, also while the user is outside; an item of the document does not. */
const controls = ':is(button, input, textarea, select, .is-control):not(.is-item)';

const followers = new WeakMap<HTMLElement, () => void>();

/** Asks anew whether letters write in what is selected inside. */
export const followLetters = (ground: HTMLElement): void => followers.get(ground)?.();

/**
 * The element that holds the content of a power-up. At rest a press on one of its controls goes inside, and any other one takes the
 * component as a whole. A user who is inside, or plays the page, has all of it.
 */
export function makeGround(powerUp: Enterable): HTMLElement {
  const ground = Object.assign(document.createElement('div'), { className: 'powerup' });
  // Tab skips all that lies in a host with -1 until the host has the focus. Without that, a page of boards had a thousand stops.
  ground.tabIndex = -1;
  ground.attachShadow({ mode: 'open' }).append(document.createElement('slot'));

  const follow = addUnseenField(ground, {
    takesLetters: () => powerUp.takesLetters && !powerUp.isReadonly,
    place: () => powerUp.selectedElement,
  });
  followers.set(ground, follow);

  const isOurs = (event: Event) => powerUp.presence.isOpen || comesFrom(event, controls);
  const keep = (event: MouseEvent) => {
    // The middle button moves the view wherever it is pressed.
    if (event.button !== 1 && isOurs(event)) event.stopPropagation();
  };
  ground.addEventListener('pointerdown', ({ button }) => button === 0 && powerUp.presence.goOn(), { capture: true });
  for (const type of ['pointerdown', 'click', 'dblclick'] as const) ground.addEventListener(type, keep);
  ground.addEventListener('click', (event) => isOurs(event) && powerUp.presence.enter(), { capture: true });
  ground.addEventListener('keydown', ({ key }) => /^(Tab|Arrow)/.test(key) && followFocus(powerUp), { capture: true });
  ground.addEventListener('keydown', (event) => {
    const isWriting = isTextField(targetOf(event)) && !event.ctrlKey && !event.metaKey;
    if (!event.defaultPrevented && !isWriting) powerUp.pressKey?.(event);
    // A blank that means nothing here would scroll the board away.
    if (event.key === ' ' && targetOf(event) === ground && !powerUp.presence.isFocused) event.preventDefault();
    if (event.defaultPrevented || event.key !== 'Escape' || !powerUp.presence.isOpen) return;
    if (!powerUp.escape?.() && !powerUp.presence.stepOut()) return;
    event.preventDefault();
  });
  return ground;
}

/**
 * The browser brings what a key leads to into the middle of the window, and a board that is wider would jump: the view moves only as far as it
 * must.
 */
function followFocus({ editor, ground }: Enterable): void {
  const { holder } = editor.canvas;
  const { scrollLeft: left, scrollTop: top } = holder;
  const follow = (event: Event) => {
    if (event.target === ground) return;
    holder.scrollTo({ left, top, behavior: 'instant' });
    targetOf(event)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  };
  ground.addEventListener('focusin', follow);
  // The key may also mean something else, or lead out.
  setTimeout(() => ground.removeEventListener('focusin', follow));
}
