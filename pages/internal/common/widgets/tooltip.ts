import { floatingParent } from './dialog.ts';

const delay = 500;
/** The title of a frame is for those who do not see it. */
const owners = '[title]:not(iframe), [data-tooltip], .qz-tool[aria-label]';
const typedIn = 'input, textarea, select, [contenteditable]';

/**
 * One tooltip for the whole page, started at boot: it shows the `title` of what the pointer or the keyboard is on.
 * An icon button needs none, its `aria-label` shows, as it does for others with an empty `data-tooltip`; a text in it is one that changes under the pointer.
 */
export function startTooltips(lifetime: AbortSignal): void {
  const tooltip = document.createElement('div');
  tooltip.className = 'qz-tooltip';
  tooltip.role = 'tooltip';
  tooltip.id = 'qz-tooltip';
  tooltip.popover = 'manual';
  let owner: HTMLElement | undefined;
  let title = '';
  let timer = 0;
  let lastShown = -delay;

  const textOf = () => owner?.dataset.tooltip || title || owner?.ariaLabel;
  // A button that plays becomes one that pauses.
  const renaming = new MutationObserver(() => Object.assign(tooltip, { textContent: textOf() }));

  const hide = () => {
    clearTimeout(timer);
    renaming.disconnect();
    if (tooltip.isConnected) lastShown = performance.now();
    tooltip.remove();
    if (owner && title && !owner.title) owner.title = title;
    if (owner?.getAttribute('aria-describedby') === tooltip.id) owner.removeAttribute('aria-describedby');
    owner = undefined;
  };
  const show = () => {
    const text = textOf();
    if (!owner?.isConnected || !text) return;
    tooltip.textContent = text;
    floatingParent().append(tooltip);
    tooltip.showPopover({ source: owner });
    renaming.observe(owner, { attributeFilter: ['aria-label', 'data-tooltip'] });
    if (text !== owner.ariaLabel && !owner.hasAttribute('aria-describedby')) owner.setAttribute('aria-describedby', tooltip.id);
  };
  const follow = (event: Event) => {
    const target = event.target as Element;
    // While a name is written, nobody reads what can be done with it.
    const isWritten = target.closest?.('[contenteditable]:focus')?.parentElement?.closest(owners);
    const next = target.closest?.<HTMLElement>(owners) ?? undefined;
    if (next === owner) return;
    hide();
    if (!next || next === isWritten || (event.type === 'focusin' && (next.matches(typedIn) || !next.matches(':focus-visible')))) return;
    owner = next;
    title = next.title;
    // The browser would show the title as a second tooltip.
    if (title) next.title = '';
    // Moving on to the next button shows its text at once.
    timer = window.setTimeout(show, performance.now() - lastShown < delay ? 0 : delay);
  };
  const options = { capture: true, passive: true, signal: lifetime };
  for (const type of ['pointerover', 'focusin']) document.addEventListener(type, follow, options);
  for (const type of ['pointerdown', 'keydown', 'wheel', 'focusout']) document.addEventListener(type, hide, options);
  document.documentElement.addEventListener('pointerleave', hide, options);
  lifetime.addEventListener('abort', hide);
}
