import { closePopovers } from '../widgets/popover.ts';

/** The bars at the bottom of a canvas; a window shows one of them. */
const pillSelector = '#qzBoardToolbar, #qzWireQuickLauncher';

/** The bar of a frame that has taken the pill's place. */
let dockedBar: HTMLElement | undefined;

/** The greatest distance from the bar to the upper edge of its strip, in pixels. */
const highestStrip = 80;

/** The time in which a pill fades in or out, in milliseconds. */
export const BOTTOM_BAR_FADE = 160;

/** The right edge of the docked workspace sidebar. All limits are pixels from the top left of the page. */
export function getVisibleEditorLeft(): number {
  return boxOf('#qzWSSidebar')?.right ?? 0;
}

/** The left edge of the docked assistant, or that of the window's right side. */
export function getVisibleEditorWidth(): number {
  const assistant = boxOf('#qzVekaChatContainer');
  return assistant && assistant.width > 0 && assistant.left > 0 ? Math.min(assistant.left, innerWidth) : innerWidth;
}

export const getCanvasRightLimit = getVisibleEditorWidth;

/** The right edge of the panels that stand at the left, whichever of them show. */
export function getLeftStackRight(panels: readonly string[] = ['#qzFramePalettePanel', '#qzNavBar', '#qzNavBarContent']): number {
  return Math.max(getVisibleEditorLeft(), ...panels.map((panel) => boxOf(panel)?.right ?? 0));
}

export function getTopBarInset(): number {
  return boxOf('.qz-window > .qz-bar')?.bottom ?? 0;
}

/** The lowest line of the canvas that no bar covers. */
export function getCanvasBottomLimit(): number {
  return getCanvasBottomBar()?.getBoundingClientRect().top ?? innerHeight;
}

/** The same for words that float: a strip that has opened out of the bar stays free, too. */
export function getFloatingBottomLimit(): number {
  const bar = getCanvasBottomLimit();
  const boxes = [...document.querySelectorAll('.qz-popover:popover-open')].map((strip) => strip.getBoundingClientRect());
  return Math.min(bar, ...boxes.filter(({ top, bottom }) => bottom <= bar && bar - top < highestStrip).map(({ top }) => top));
}

export function getCanvasBottomPill(): HTMLElement | undefined {
  return pills().find(isVisible);
}

/** The highest of the bars that show at the bottom: the pill, or what has taken its place. */
export function getCanvasBottomBar(): HTMLElement | undefined {
  const bars = [...pills(), ...(dockedBar ? [dockedBar] : [])].filter(isVisible);
  return bars.sort((one, other) => one.getBoundingClientRect().top - other.getBoundingClientRect().top)[0];
}

/** The bar that has the place of the pill. */
export const getDockedBar = (): HTMLElement | undefined => dockedBar;

/** The look of the pill, for a bar that takes its place; `border` is the width of its edge. @public */
export function getCanvasBottomChrome(): { border: number; chrome: Record<string, string> } | undefined {
  const pill = getCanvasBottomPill() ?? pills()[0];
  if (!pill) return undefined;
  const { backgroundColor, borderTopWidth, borderTopStyle, borderTopColor, borderRadius, boxShadow } = getComputedStyle(pill);
  const border = `${borderTopWidth} ${borderTopStyle} ${borderTopColor}`;
  return {
    border: Number.parseFloat(borderTopWidth) || 0,
    chrome: { background: backgroundColor, border, 'border-radius': borderRadius, 'box-shadow': boxShadow },
  };
}

/** Gives the pill's place to the bar of a frame. */
export function dockCanvasBottomBar(bar: HTMLElement): void {
  if (dockedBar === bar) return;
  dockedBar = bar;
  closePopovers();
  fadeCanvasBottomPills(false);
}

/** Gives the place at the foot of the canvas back to the pill. False when this bar did not have it. */
export function undockCanvasBottomBar(bar: HTMLElement): boolean {
  if (dockedBar !== bar) return false;
  dockedBar = undefined;
  fadeCanvasBottomPills(true);
  return true;
}

/** Hidden pills keep their place in the layout. */
export function fadeCanvasBottomPills(show: boolean): void {
  const look = show ? { opacity: '', visibility: '', pointerEvents: '' } : { opacity: '0', visibility: 'hidden', pointerEvents: 'none' };
  const transition = `opacity ${BOTTOM_BAR_FADE}ms ease, visibility ${BOTTOM_BAR_FADE}ms`;
  for (const pill of pills()) Object.assign(pill.style, { transition, ...look });
}

const pills = () => [...document.querySelectorAll<HTMLElement>(pillSelector)];

const isVisible = (element: Element) => element.checkVisibility({ visibilityProperty: true });

function boxOf(selector: string): DOMRect | undefined {
  const element = document.querySelector(selector);
  return element && isVisible(element) ? element.getBoundingClientRect() : undefined;
}
