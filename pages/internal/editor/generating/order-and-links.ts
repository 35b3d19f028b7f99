import { guidGenerator } from '#common/utils/ids.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import { allActions, setActions } from '../model/interactions.ts';
import type { Owner } from '../model/PropertyStore.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { carriedWith } from '../model/riding.ts';

/** The name of the page to which a press leads. */
export function openedBy(component: QZ_Component): string | undefined {
  const pageid = allActions(component).find(({ type }) => type === 'pagelink')?.pageid;
  return pageid ? QZ_PagePool.getPage(pageid)?.pageName : undefined;
}

/** Whether a press on one of them is to open the page that is called so. */
export const leadsTo = (records: readonly object[], pageName: string): boolean =>
  records.some((record) => Reflect.get(record, 'opens') === pageName);

/** A record that names a page by `opens` gets the link to that. Other links of a press give way to it. One that is gone is noted as `missing`. */
export function withLink({ opens, ...record }: CompactComponent, component: QZ_Component | null, missing: Set<string>): CompactComponent {
  if (typeof opens !== 'string') return record as CompactComponent;
  const page = QZ_PagePool.getPages().data.find(({ pageName, folder }) => pageName === opens && !folder);
  if (!page) {
    missing.add(opens);
    return record as CompactComponent;
  }
  const owner = { interactJson: component?.interactJson ?? '', link: '' } as unknown as Owner;
  setActions({ owner }, 'qz_event_mouseclick', [{ id: guidGenerator(), type: 'pagelink', pageid: page.eid }]);
  return { ...record, ij: owner.interactJson } as CompactComponent;
}

/** Brings a component before or behind all others, with what lies in it. It stays above the frame that holds it. */
export function restack(page: QZ_Page, component: QZ_Component, layer: unknown): void {
  if (layer !== 'front' && layer !== 'back') return;
  const own = carriedWith(page, [component]);
  if (layer === 'front') {
    for (const each of own) page.place(each, page.childComponents.size() - 1);
    return;
  }
  const holder = page.frames?.ownerOf(component);
  for (const each of own.toReversed()) page.place(each, holder ? page.childComponents.getItemIndex(holder) + 1 : 0);
}
