import { floatingParent } from './dialog.ts';

const delay = 500;
const owners = '[data-tooltip], .qz-tool[aria-label]';

/**
 * One tooltip for the whole page, started at boot: it shows the `data-tooltip` of what the pointer or the
 * keyboard is on. An icon button needs none, its `aria-label` shows.
 */
export function startTooltips(lifetime: AbortSignal): void {
  const tooltip = document.createElement('div');
  tooltip.className = 'qz-tooltip';
  tooltip.role = 'tooltip';
  tooltip.id = 'qz-tooltip';
  tooltip.popover = 'manual';
  let owner: HTMLElement | undefined;
  let timer = 0;
  let lastShown = -delay;

  const hide = () => {
    clearTimeout(timer);
    if (tooltip.isConnected) lastShown = performance.now();
    owner?.removeAttribute('aria-describedby');
    owner = undefined;
    tooltip.remove();
  };
  const show = () => {
    const text = owner && textOf(owner);
    if (!owner?.isConnected || !text) return;
    tooltip.textContent = text;
    floatingParent().append(tooltip);
    tooltip.showPopover({ source: owner });
    if (text !== owner.ariaLabel) owner.setAttribute('aria-describedby', tooltip.id);
  };
  const follow = (event: Event) => {
    const next = (event.target as Element).closest?.<HTMLElement>(owners) ?? undefined;
    if (next === owner) return;
    hide();
    if (!next || (event.type === 'focusin' && !next.matches(':focus-visible'))) return;
    owner = next;
    // Moving on to the next button shows its text at once.
    timer = window.setTimeout(show, performance.now() - lastShown < delay ? 0 : delay);
  };
  const options = { capture: true, passive: true, signal: lifetime };
  for (const type of ['pointerover', 'focusin']) document.addEventListener(type, follow, options);
  for (const type of ['pointerdown', 'keydown', 'wheel', 'focusout']) document.addEventListener(type, hide, options);
  document.documentElement.addEventListener('pointerleave', hide, options);
  lifetime.addEventListener('abort', hide);
}

const textOf = (owner: Element): string | null => owner.getAttribute('data-tooltip') || owner.ariaLabel;
