/*
 * Connects a storyboard with the dialog that shows one frame of it. The dialog gets a set of
 * functions that find, change and remove a frame by its id, and these lead back to the storyboard
 * as named changes. It therefore keeps no frame of its own here, and one dialog can serve all
 * frames in turn.
 */
import { adjacent, type CoverType } from '../../../../../../contract/powerups/planning.ts';
import { type EntryList, type Frame, frameOrder } from '../../../../../../contract/powerups/storyboard.ts';
import type { ItemDialog, ItemSource } from '../planning/ItemDialog.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/** What opens over a storyboard. Each file loads when it is first needed. */
export class Dialogs {
  private frameDialog: ItemDialog<Frame> | undefined;

  constructor(private readonly storyboard: QZ_StoryBoard_ID) {}

  async showFrame(id: string): Promise<void> {
    const { ItemDialog } = await import('../planning/ItemDialog.ts');
    // Made at the first call and kept after it; later calls show another id in the same dialog.
    this.frameDialog ??= new ItemDialog(this.frames());
    await this.frameDialog.show(id);
  }

  async showEntry(_list: EntryList, _id: string): Promise<void> {}

  /** From the settings; without an id it makes a new one. */
  async nameEntry(_list: EntryList, _id?: string): Promise<void> {}

  async pickFrameCover(coverType: CoverType, frameId: string): Promise<void> {
    const coverFileID = await this.storyboard.pickCover(coverType);
    // Without a chosen file no change is made, so the frame keeps the cover it had.
    if (coverFileID) this.storyboard.change('setframecover', { frameId, coverType, coverFileID });
  }

  async pickEntryPicture(_list: EntryList, _id: string): Promise<void> {}

  private frames(): ItemSource<Frame> {
    const { storyboard } = this;
    return {
      powerUp: storyboard,
      noun: 'frame',
      find: (id) => storyboard.findItem(id),
      update: (frameId, frame) => storyboard.change('updateframe', { frameId, frame }),
      remove: (frameId) => storyboard.change('deleteframe', { frameId }),
      step: (id, dir) => this.step(id, dir),
      pickCover: (id, type) => this.pickFrameCover(type, id),
      removeCover: (frameId) => storyboard.change('removeframecover', { frameId }),
    };
  }

  private step(id: string, dir: number): void {
    const { document } = this.storyboard;
    // Neighbours follow the order of frameOrder, not that of storage. Without a document or a
    // frame on that side there is no next one, and the dialog stays where it is.
    const next =
      document &&
      adjacent(
        frameOrder(document).map(({ frame }) => frame.id),
        id,
        dir,
      );
    if (next) this.storyboard.openFrame(next);
  }
}
