import type { PlaceSlot } from '#contract/automations/mapping.ts';
import { placings } from '#contract/automations/placing.ts';
import { nameOfType, readBoardTable } from '#contract/powerups/boardtable.ts';
import type { Service } from '../Service.ts';
import { Frames } from './Frames.ts';
import { listsIn, type StoredDocument } from './stored-document.ts';

export const typeNames = { text: 'Text', day: 'Day' };

/** The parts that an app's items go into. A table that is there has its fields; a new one has none, as the user names its columns. */
export async function slotsOf(service: Service, type: string, { boardId = '', itemId = '' }): Promise<readonly PlaceSlot[]> {
  const documents = boardId && itemId ? await service.use(Frames).documentsOf(boardId, itemId) : [];
  if (type === 'table') return documents.filter(({ cols }) => cols).flatMap(fieldsOf);
  const lists = documents.flatMap(listsIn);
  return (placings[type]?.slots ?? []).map(({ type, ...slot }) => ({
    ...slot,
    type: typeNames[type],
    ...(slot.key === 'list' && lists.length > 0 && { choices: lists }),
  }));
}

/** The fields of a table by their names, as items are added to it. Votes are given by people. */
function fieldsOf(document: StoredDocument): PlaceSlot[] {
  const names = new Set<string>();
  const isNew = (name: string) => name !== '' && !names.has(name.toLowerCase()) && names.add(name.toLowerCase());
  const fields = readBoardTable(document).cols.filter(({ name, type }) => type !== 'votes' && isNew(name.trim()));
  // The field by which one tells the rows apart, so it is required.
  const first = fields.find(({ type }) => type === 'text') ?? fields[0];
  return fields.map((field) => {
    const { name, type, options = [] } = field;
    const choices = options.map(({ l }) => l).filter(Boolean);
    return {
      key: name.trim(),
      label: name.trim(),
      required: field === first,
      type: nameOfType(type),
      ...(choices.length > 0 && { choices }),
    };
  });
}
