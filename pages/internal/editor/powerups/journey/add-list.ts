import { allItems, type ListItem } from '#common/utils/pasted-items.ts';
import { newSectionColor } from '#contract/powerups/journey.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_CustomerJourney_ID } from './QZ_CustomerJourney_ID.ts';

/** A stage for each item of a list, as one step. The first may be there already. */
export function addStages(map: QZ_CustomerJourney_ID, list: readonly ListItem[], first = ''): void {
  const items = allItems(list);
  QZ_ChangeManager.edit(items, (item) => {
    const stageId = (item === items[0] && first) || map.change('addstage');
    if (stageId) map.change('updatestage', { stageId, stage: { stage: item.text } });
  });
}

/** A section of texts for each item of a list, as one step. */
export function addSections(map: QZ_CustomerJourney_ID, list: readonly ListItem[]): void {
  QZ_ChangeManager.edit(allItems(list), ({ text: name }) =>
    map.change('addsection', { section: { name, type: 'text', color: newSectionColor } }),
  );
}
