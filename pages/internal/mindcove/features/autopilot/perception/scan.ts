/*
 * Walks the page depth first and collects its controls, each with its kind, rectangle, label and
 * the controls around it. The walk goes down into children and shadow roots alike, and one array
 * is handed through all of it, so an outer control comes before those inside it.
 */
import { controlKindOf, IGNORE } from './kinds.ts';
import { controlLabel } from './naming.ts';
import type { Control } from './nesting.ts';

/** Finds all controls of the page in its order, also those in the shadow roots of power-ups. */
export function scan(includeHidden = false): Control[] {
  const found: Control[] = [];
  walk(document.body, '', [], found, includeHidden);
  return found;
}

function walk(root: Element | ShadowRoot, cursor: string, around: readonly Control[], found: Control[], includeHidden: boolean): void {
  for (let element = root.firstElementChild; element; element = element.nextElementSibling) {
    if (element.matches(skipped)) continue;
    const style = getComputedStyle(element);
    const isHidden = style.display === 'none' || style.visibility !== 'visible';
    // An invisible element is still walked through, because a child can be visible again, whereas
    // display none takes the whole subtree with it.
    if (style.display === 'none' && !includeHidden) continue;
    const kind = isHidden && !includeHidden ? undefined : controlKindOf(element, style, cursor);
    const control = kind && controlOf(element, kind, around, includeHidden);
    if (control) found.push(control);
    // The nearest control comes first. A new array is made, so the siblings that follow do not
    // count this one as around them.
    const within = control ? [control, ...around] : around;
    if (element.shadowRoot) walk(element.shadowRoot, style.cursor, within, found, includeHidden);
    if (element.firstElementChild) walk(element, style.cursor, within, found, includeHidden);
  }
}

/** What shows nothing, is only there to look at, or rests behind a dialog. */
const skipped = `${IGNORE}, script, style, template, link, [inert], [aria-hidden="true"]`;

function controlOf(el: Element, kind: string, around: readonly Control[], includeHidden: boolean): Control | undefined {
  const rect = el.getBoundingClientRect();
  return rect.width > 0 && rect.height > 0
    ? { el, kind, rect, label: controlLabel(el), around }
    : includeHidden
      ? { el, kind, rect, label: controlLabel(el), around }
      : undefined;
}
