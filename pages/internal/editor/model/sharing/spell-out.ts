import type { Change, ChangeFields } from '#contract/rooms/changes.ts';
import { singleMoves } from '#contract/rooms/single-moves.ts';
import type { Owner } from '../PropertyStore.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { detachSymbol } from '../symbols.ts';

/** What a record does, and all that this can reach. */
type Deed = readonly [items: readonly Owner[], act: () => void];

/** A frame around a group is at most so much larger than the group. */
const mostMargin = 40;

/** Records that say what was done, not which values came of it. */
const deeds: { [Type in keyof ChangeFields]?: (page: QZ_Page, change: ChangeFields[Type]) => Deed | undefined } = {
  moveGroup({ groupManager }, { gid, transform }) {
    const group = groupManager.getGroupByID(gid);
    if (!group) return undefined;
    const { x, y, width, height } = group.box;
    const [wider, higher] = [transform.width - width, transform.height - height];
    // Versions differ in the margin of their frames, but the middle is the same.
    const [dx, dy] = [transform.x + wider / 2 - x, transform.y + higher / 2 - y];
    // A section sends its own frame, with the id of the group that it lies in.
    const isOfGroup = Math.abs(wider) <= mostMargin && Math.abs(higher) <= mostMargin;
    return isOfGroup && Math.hypot(dx, dy) >= 0.1 ? [group.components, () => group.moveBy(dx, dy)] : undefined;
  },

  resizeComponent(page, { cid, transform: { x, y, width, height } }) {
    const component = page.getComponentByCID(cid);
    if (!component || ![x, y, width, height].every(Number.isFinite)) return undefined;
    return [[component], () => Object.assign(component, { x, y, width, height })];
  },

  redrawConnector(page, { cid }) {
    const connector = page.getComponentByCID(cid);
    if (!connector?.CONNECTOR) return undefined;
    return [[connector], () => Object.assign(connector, { checkIsArrowDirectionProper: true, useMidPointReference: true })];
  },

  removeSymbols({ groupManager }, { gid, sid }) {
    const group = groupManager.getGroupByID(gid);
    return group ? [[...groupManager.groups, ...group.components], () => detachSymbol(group, sid)] : undefined;
  },

  showAllLayers({ childComponents, groupManager }) {
    const hidden = [...childComponents, ...groupManager.groups].filter(({ HIDE }) => HIDE);
    const show = () => {
      for (const item of hidden) item.HIDE = false;
    };
    return [hidden, show];
  },
};

/** A co-editor's record as the values that it writes, each in a record of its own; the page stays as it is. Other records stay whole. */
export function spellOut(page: QZ_Page, change: Change): Change[] {
  if ('repeats' in change && change.repeats) return [];
  if (!Object.hasOwn(deeds, change.type)) return singleMoves(change) ?? [change];
  const [items = [], act] = deeds[change.type]?.(page, change as never) ?? [];
  const before = items.map(({ e2xml }) => [e2xml, { ...e2xml.settings.properties }] as const);
  act?.();
  return before.flatMap(([store, values]) =>
    Object.keys(values).flatMap((name) => {
      if (Object.is(values[name], store.settings.properties[name])) return [];
      const written = store.changeOf(name);
      store.setProperty(name, values[name]);
      return written;
    }),
  );
}
