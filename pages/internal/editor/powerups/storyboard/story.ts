import { isSameName } from '#contract/powerups/storyboard/looks.ts';
import { changes, type EntryList, entriesOf, entryNouns, frameOrder, type Storyboard } from '#contract/powerups/storyboard.ts';

const lists = Object.keys(entryNouns) as EntryList[];

/**
 * Takes what the AI has written. A new story brings characters and scenes of its own. Those that are there stay: whoever it calls by a
 * known name keeps their picture.
 */
export function takeStory(board: Storyboard, story: Readonly<Record<string, unknown>>): void {
  const known = lists.map((list) => [list, entriesOf(board, list)] as const);
  changes.replaceboard(board, { data: story });
  if (!lists.some((list) => story[list])) return;
  const ids = new Map<string, string>();
  for (const [list, before] of known) {
    const added = entriesOf(board, list).filter(({ id, name }) => {
      const same = before.find((entry) => isSameName(entry.name, name));
      if (same) ids.set(id, same.id);
      return !same;
    });
    board.settings.storyboardSettings[list] = [...before, ...added];
    if (added.length > 0) changes.setfeatures(board, list === 'characters' ? { enableCharacters: true } : { enableScenes: true });
  }
  for (const { frame } of frameOrder(board))
    for (const field of ['characterId', 'customSceneId'] as const) {
      const id = ids.get(frame[field] ?? '');
      if (id) frame[field] = id;
    }
}
