import type { Change, ChangeFields } from '../../../../contract/rooms/changes.ts';
import type { QZ_Page } from './QZ_Page.ts';

type Appliers = { [Type in keyof ChangeFields]?: (page: QZ_Page, change: ChangeFields[Type]) => void };

const applyProperty = (page: QZ_Page, { eid, cid, propName, propValue }: ChangeFields['propSingle' | 'propArray' | 'propObject']) => {
  const component = page.getComponentByCID(cid) ?? page.getComponentByID(eid);
  component?.e2xml.setProperty(propName, propValue);
};

/** How a co-editor's change reaches the model: with no undo entry, and without being sent on. A new type of change adds a line. */
const appliers: Appliers = {
  propSingle: applyProperty,
  propArray: applyProperty,
  propObject: applyProperty,
};

/** False for a change that is not the model's to apply. */
export function applyChange(page: QZ_Page, change: Change): boolean {
  const apply = appliers[change.type] as ((page: QZ_Page, change: Change) => void) | undefined;
  apply?.(page, change);
  return apply !== undefined;
}
