import type { ContentSize } from './PowerUp.ts';

interface Fitted {
  readonly ground: HTMLElement;
  readonly isAwaited?: boolean;
  readonly neededSize?: ContentSize | undefined;
  takeSize?(size: ContentSize): void;
  laidOut?(): void;
}

const drawn = new Set<Fitted>();

/**
 * Gives a component the size of what it has just drawn, and lets it look at that. All are measured together, so that the page is laid
 * out once for them.
 */
export function fitSoon(component: Fitted): void {
  if (drawn.size === 0) queueMicrotask(fitAll);
  drawn.add(component);
}

function fitAll(): void {
  const sizes = withHidden(drawn, () => {
    for (const component of drawn) if (component.ground.offsetWidth === 0) fitWhenSeen(component);
    return Array.from(drawn, (component) => [component, component.neededSize] as const);
  });
  drawn.clear();
  for (const [component, size] of sizes) if (size) component.takeSize?.(size);
  for (const [component] of sizes) component.laidOut?.();
  if (document.fonts.status === 'loading') for (const [component] of sizes) early.add(component);
}

/** Those that were drawn while their page did not show, as when it is fetched anew: nothing there has a size. */
const unseen = new Set<Fitted>();

function fitWhenSeen(component: Fitted): void {
  if (unseen.has(component)) return;
  unseen.add(component);
  watchRoom(component, component.ground);
}

/** The components that were measured before all their fonts had loaded. */
const early = new Set<Fitted>();
document.fonts.addEventListener('loadingdone', () => {
  for (const component of early) if (component.ground.isConnected) fitSoon(component);
  early.clear();
});

/**
 * Measures components that may be hidden. These need the same size as if they showed: one window may have drawn a component just
 * before somebody hid it, and another one only after that.
 */
export function withHidden<Answer>(components: Iterable<Pick<Fitted, 'ground'>>, measure: () => Answer): Answer {
  const hidden = Array.from(components).flatMap(({ ground: { parentElement: element } }) => (element?.hidden ? element : []));
  for (const element of hidden) element.hidden = false;
  try {
    return measure();
  } finally {
    for (const element of hidden) element.hidden = true;
  }
}

const rooms = new WeakMap<Element, Fitted>();
const watched = new ResizeObserver((entries) => {
  // What has gone out of sight is heard of again when it comes back.
  const laidOut = entries.flatMap(({ target, contentRect }) => (contentRect.width > 0 && rooms.get(target)) || []);
  // What waits for its turn would be laid out to be looked at.
  for (const component of laidOut) {
    if (component.isAwaited) continue;
    if (unseen.delete(component)) fitSoon(component);
    else component.laidOut?.();
  }
});

/** Fits the component when its room changes without a new drawing, as in focus mode when the window becomes larger. */
export function watchRoom(component: Fitted, ground: Element): void {
  rooms.set(ground, component);
  watched.observe(ground);
}

export function leaveRoom(ground: Element): void {
  watched.unobserve(ground);
  const component = rooms.get(ground);
  if (component) unseen.delete(component);
}
