import { isSameName } from '#contract/powerups/storyboard/looks.ts';
import {
  type EntryList,
  entryNouns,
  frameOrder,
  type Storyboard,
  storyboardChanges,
  storyboardEntries,
} from '#contract/powerups/storyboard.ts';

const lists = Object.keys(entryNouns) as EntryList[];

/**
 * Takes what the AI has written. A new story brings characters and scenes of its own. Those that are there stay: whoever it calls by a
 * known name keeps their picture.
 */
export function takeStory(board: Storyboard, story: Readonly<Record<string, unknown>>): void {
  const known = lists.map((list) => [list, storyboardEntries(board, list)] as const);
  storyboardChanges.replaceboard(board, { data: story });
  if (!lists.some((list) => story[list])) return;
  const ids = new Map<string, string>();
  for (const [list, before] of known) {
    const added = storyboardEntries(board, list).filter(({ id, name }) => {
      const same = before.find((entry) => isSameName(entry.name, name));
      if (same) ids.set(id, same.id);
      return !same;
    });
    board.settings.storyboardSettings[list] = [...before, ...added];
    if (added.length > 0) storyboardChanges.setfeatures(board, list === 'characters' ? { enableCharacters: true } : { enableScenes: true });
  }
  for (const { frame } of frameOrder(board))
    for (const field of ['characterId', 'customSceneId'] as const) {
      const id = ids.get(frame[field] ?? '');
      if (id) frame[field] = id;
    }
}
