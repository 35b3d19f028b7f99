import type { ResultPlace, SavedAutomation } from '#contract/automations/record.ts';
import type { Caller } from '../base/Caller.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { Frames } from './Frames.ts';

type KeptPlace = SavedAutomation['in'];

/** Refuses with the reason for which the owner cannot put anything there. */
export function checkPlace(owner: Caller, { mode, spaceid, boardId }: KeptPlace): void {
  if (mode === 'new') owner.place(spaceid);
  if (mode !== 'board' && mode !== 'item') return;
  // In a wireframe it would lie in the middle of somebody's screens.
  if (owner.project(boardId, 'Editor').drawingType === 'wireframe') throw new Refusal('Automations add to whiteboards only.');
}

/** The place of an automation's result, with the titles under which its owner sees it, as far as `Frames` has learnt them. */
export function placeWithTitles(service: Service, owner: Caller, place: KeptPlace): ResultPlace {
  const { mode, spaceid, boardId, itemId, how } = place;
  if (mode === 'new') return { mode, spaceid, title: spaceid ? service.spaces.find(owner.user, spaceid)?.title : 'Default space' };
  if (mode !== 'board' && mode !== 'item') return { mode };
  const title = service.projects.find(owner.user, boardId)?.title;
  if (mode === 'board') return { mode, boardId, title };
  const itemTitle = title === undefined ? undefined : service.use(Frames).titleOf(boardId, itemId);
  return { mode, boardId, itemId, how, title, itemTitle };
}
