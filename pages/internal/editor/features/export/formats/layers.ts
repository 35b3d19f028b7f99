import type { Hotspot, PageArea } from '#contract/main/sheets.ts';
import { layerName } from '#editor/components/base/layers.ts';
import { membersOf } from '#editor/components/base/link-sources.ts';
import { boxAround, outerBox } from '#editor/model/box-around.ts';
import { type Action, actionsOn, actionTarget, isChange } from '#editor/model/interactions.ts';
import { isGroup, type Owner } from '#editor/model/PropertyStore.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { DrawnPage, Job } from '../Job.ts';

/** What lies in one picture of a page whose things come and go: they do so together. */
export interface DrawnLayer {
  readonly id: string;
  readonly drawn: DrawnPage;
  readonly components: readonly QZ_Component[];
  readonly isHidden: boolean;
}

/** What a click does to layers: those that are shown may come to another place, in shares of their own size. */
type Change = readonly [how: 'show' | 'hide' | 'toggle', layers: readonly string[], x?: number, y?: number];

/** Draws a page in layers, from the bottom up, where clicks show, hide or replace something on it. Any other is one picture already. */
export async function drawLayers(job: Job, drawn: DrawnPage, number: number): Promise<DrawnLayer[]> {
  const pages = shownPages(job, drawn.page);
  const owners: Owner[] = pages.flatMap(({ childComponents, groupManager }) => [...childComponents, ...groupManager.groups]);
  const targets = owners
    .flatMap((owner) => actionsOn(owner, 'qz_event_mouseclick'))
    .filter(isChange)
    .flatMap((action) => [actionTarget(action, pages), actionTarget(action, pages, 'replace')])
    .filter((target) => target !== null);
  const runs: { readonly key: string; readonly components: QZ_Component[] }[] = [{ key: '', components: [] }];
  for (const component of pages.toReversed().flatMap(({ childComponents }) => childComponents.data)) {
    const own = targets.flatMap((target, index) => (membersOf(target).includes(component) ? index : []));
    const key = own.length > 0 ? `${own} ${component.isShown}` : '';
    if (!key && !component.isShown) continue;
    if (runs.at(-1)?.key !== key) runs.push({ key, components: [] });
    runs.at(-1)?.components.push(component);
  }
  const layers: DrawnLayer[] = [];
  for (const [index, { key, components }] of runs.entries()) {
    const picture = runs.length === 1 ? drawn : await job.drawOnly(drawn, components, index === 0 ? undefined : areaOf(components));
    const isHidden = key !== '' && !components[0]?.isShown;
    layers.push({ id: `layer-${number}-${index}`, drawn: picture, components, isHidden });
  }
  return layers;
}

/** Shadows and captions may stand outside of a box. */
const room = 40;

function areaOf(components: readonly QZ_Component[]): PageArea {
  const { x, y, width, height } = boxAround(components.map(outerBox));
  const [left, top] = [Math.floor(x) - room, Math.floor(y) - room];
  return { x: left, y: top, width: Math.ceil(x + width) + room - left, height: Math.ceil(y + height) + room - top };
}

const shownPages = ({ editor }: Job, page: QZ_Page) => [page, ...editor.mastersOf(page)];

/** What a click on a hotspot does to the layers of its page, and what that is called. */
export function changesOf(job: Job, { changes = [] }: Hotspot, layers: readonly DrawnLayer[]): { changes: Change[]; label: string } {
  const pages = layers[0] ? shownPages(job, layers[0].drawn.page) : [];
  const labels: string[] = [];
  const found = (changes as readonly Action[]).flatMap((action): Change[] => {
    const [target, replacement] = [actionTarget(action, pages), actionTarget(action, pages, 'replace')];
    if (!target || (action.type === 'replacecomp' && !replacement)) return [];
    labels.push(layerName(replacement ?? target));
    const ids = layersWith(target, layers).map(({ id }) => id);
    if (!replacement) return [[ways[action.type as keyof typeof ways], ids]];
    const [to, from] = [outerBox(target), outerBox(replacement)];
    const share = (length: number, whole: number) => Number(((100 * length) / whole).toFixed(3));
    const shown = layersWith(replacement, layers).map(({ id, drawn }): Change => {
      return ['show', [id], share(to.x - from.x, drawn.width), share(to.y - from.y, drawn.height)];
    });
    return [['hide', ids], ...shown];
  });
  return { changes: found, label: labels.join(', ') };
}

const ways = { showcomp: 'show', hidecomp: 'hide', togglecomp: 'toggle' } as const;

/** The layers that an action shows or hides. A member that is hidden by itself stays so when its group shows. */
function layersWith(target: Owner, layers: readonly DrawnLayer[]): DrawnLayer[] {
  const members = membersOf(target).filter(({ HIDE }) => !isGroup(target) || !HIDE);
  return layers.filter(({ components }) => components.some((component) => members.includes(component)));
}
