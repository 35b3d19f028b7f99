import type { Point } from '#common/utils/geometry.ts';
import type { Hotspot } from '#contract/main/sheets.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { DrawnPage } from './Job.ts';

/** A web address, or a page of the export by its place in it, and there a point from its corner. */
export type ExportLinkTarget = { readonly url: string } | ({ readonly index: number } & Point);

/** The hotspots of a page that lead somewhere: to the web, or to what is exported with it. */
export function linksOf(editor: EditorController, from: DrawnPage, all: readonly DrawnPage[]): (Hotspot & { target: ExportLinkTarget })[] {
  return from.hotspots.flatMap((hotspot) => {
    if (!isInside(hotspot, from)) return [];
    const target = targetOf(editor, hotspot, from, all);
    return target ? { ...hotspot, target } : [];
  });
}

/** Whether some of it lies on the page. */
export const isInside = ({ box }: Hotspot, { area }: DrawnPage): boolean =>
  box.x < area.width && box.y < area.height && box.x + box.width > 0 && box.y + box.height > 0;

/** The links of a whole export. */
export const getHotspotCount = (editor: EditorController, pages: readonly DrawnPage[]): number =>
  pages.flatMap((drawn) => linksOf(editor, drawn, pages)).length;

function targetOf(editor: EditorController, { action }: Hotspot, from: DrawnPage, all: readonly DrawnPage[]): ExportLinkTarget | undefined {
  if (action.type === 'weblink') return webTarget(String(action.weburl ?? '').trim());
  if (action.type === 'pagelink') {
    const index = all.findIndex(({ page }) => page.eid === action.pageid);
    return index < 0 ? undefined : { index, x: 0, y: 0 };
  }
  // What lies on a master is found beneath the page that links to it.
  for (const drawn of all.toSorted((one, other) => Number(other.page === from.page) - Number(one.page === from.page))) {
    const found = action.compid && componentsOf(editor, drawn.page).find(({ lid, cid }) => [lid, cid].includes(action.compid ?? ''));
    if (found) return { index: all.indexOf(drawn), x: found.x - drawn.area.x, y: found.y - drawn.area.y };
  }
  return undefined;
}

/** The file goes to others: no link in it runs a script or opens one of their files. */
function webTarget(given: string): ExportLinkTarget | undefined {
  const address = URL.parse(/^[a-z][a-z+-]*:(?!\d)/i.test(given) ? given : `https://${given}`);
  return address && ['http:', 'https:', 'mailto:'].includes(address.protocol) ? { url: address.href } : undefined;
}

const componentsOf = (editor: EditorController, page: QZ_Page): QZ_Component[] =>
  [page, ...editor.mastersOf(page)].flatMap(({ childComponents }) => childComponents.data);
