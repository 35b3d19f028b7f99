import type { Point } from '#common/utils/geometry.ts';
import type { Hotspot, PageArea } from '#contract/main/sheets.ts';
import { playedBy, withAround } from '../../components/base/played.ts';
import { outerBox } from '../../model/box-around.ts';
import { type ActionSource, isChange } from '../../model/interactions.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

/** The links of a drawn page, from `origin`: those of its components with their items and texts, then those of its groups. */
export function hotspotsOf(page: QZ_Page, origin: Point): Hotspot[] {
  const components = page.childComponents.data.filter(({ isShown }) => isShown);
  const groups = page.groupManager.groups.filter((group) => group.components.some(({ isShown }) => isShown));
  return [
    ...components.flatMap((owner) =>
      shownOf(owner, [...hotspotAt(() => outerBox(owner), [{ owner }]), ...hotspotsWithin(owner, page.element)]),
    ),
    ...groups.flatMap((owner) => hotspotAt(() => owner.box, [{ owner }])),
  ].map(({ box, ...hotspot }) => ({ ...hotspot, box: { ...box, x: box.x - origin.x, y: box.y - origin.y } }));
}

/** The box of an element, from the corner of one around it. */
export function boxWithin(outer: Element, element: Element): PageArea {
  const corner = outer.getBoundingClientRect();
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x - corner.x, y: y - corner.y, width, height };
}

/** What a frame cuts off takes no click. */
function shownOf(owner: QZ_Component, hotspots: Hotspot[]): Hotspot[] {
  const clip = hotspots.length > 0 && owner.onPage?.frames?.ownerOf(owner)?.getClipRect();
  if (!clip) return hotspots;
  return hotspots.flatMap(({ box, ...hotspot }) => {
    const [x, y] = [Math.max(box.x, clip.x), Math.max(box.y, clip.y)];
    const [width, height] = [Math.min(box.x + box.width, clip.x + clip.width) - x, Math.min(box.y + box.height, clip.y + clip.height) - y];
    return width > 0 && height > 0 ? { ...hotspot, box: { x, y, width, height } } : [];
  });
}

function hotspotsWithin(owner: QZ_Component, layer: Element): Hotspot[] {
  return [...owner.element.querySelectorAll<HTMLElement>('[data-item], a[href]')].flatMap((element) => {
    const box = () => boxWithin(layer, element);
    if (element instanceof HTMLAnchorElement)
      return { box: box(), action: { type: 'weblink', weburl: element.getAttribute('href') ?? '' } };
    return hotspotAt(box, withAround(owner, element.dataset.item));
  });
}

/** The one place that a click leads to outside of the prototype: the first that it names. */
function hotspotAt(box: () => PageArea, sources: ActionSource[]): Hotspot[] {
  const actions = sources.flatMap((source) => playedBy(source, 'qz_event_mouseclick'));
  const action = actions.find(({ type }) => type === 'pagelink' || type === 'weblink' || type === 'complink');
  const changes = actions.filter(isChange);
  const first = action ?? changes[0];
  return first ? [{ box: box(), action: first, ...(changes.length > 0 && { changes }) }] : [];
}
