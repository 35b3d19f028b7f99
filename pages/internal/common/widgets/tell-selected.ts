import { unseenFieldOf } from '../utils/unseen-field.ts';

/** Something selected, for those who hear it. */
export interface Told {
  /** Says whether it is another thing than before, whose words may be the same. */
  readonly id: string;
  /** What tells it from others: "B4, 12, Amount". */
  readonly words: string;
  /** What users call such a thing: "cell". */
  readonly kind: string;
}

const known = new WeakMap<HTMLElement, { readonly told: Told; readonly element: HTMLElement }>();

/**
 * Has a screen reader read what the keys of `host` have selected, as if that had the focus: the focus itself stays at `host`, or at the unseen
 * field in it, whose arrow keys a screen reader would else take. `place` is where it shows, and where a magnifier goes.
 */
export function tellSelected(host: HTMLElement, told?: Told, place?: Element | null): void {
  const before = known.get(host);
  if (before?.told.id === told?.id && before?.told.words === told?.words && before?.told.kind === told?.kind) return;
  before?.element.remove();
  known.delete(host);
  // A new element each time: of one that changes its name, many readers say nothing.
  const element = told ? elementFor(told, place ?? host) : null;
  if (told && element) {
    (document.getElementById('qzclipboard')?.parentElement ?? document.body).append(element);
    known.set(host, { told, element });
  }
  for (const focused of [host, unseenFieldOf(host)]) if (focused) focused.ariaActiveDescendantElement = element;
}

function elementFor({ words, kind }: Told, place: Element): HTMLElement {
  const element = Object.assign(document.createElement('div'), {
    className: 'qz-told',
    role: 'group',
    ariaLabel: words,
    ariaRoleDescription: kind,
  });
  const { left, top, width, height } = place.getBoundingClientRect();
  element.style.cssText = `left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px`;
  return element;
}
