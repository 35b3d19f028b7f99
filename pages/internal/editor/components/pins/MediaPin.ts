/*
 * Singles out one entry of the thread, the recording, and lets it decide what can be unread and
 * whether a deletion is passed on.
 */
import type { PinEntry } from '#contract/records/PinEntry.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Deletable } from '../../canvas/project/adding.ts';
import { ThreadPin } from './ThreadPin.ts';

/** A pin whose thread begins with a recording. */
export abstract class MediaPin extends ThreadPin implements Deletable {
  abstract readonly medium: 'audio' | 'video';

  getMediaComment(): PinEntry | undefined {
    // Entries come oldest first, so without any `duration` the oldest stands in; only an empty
    // thread gives undefined.
    return this.entries.find(({ duration }) => duration !== undefined) ?? this.entries[0];
  }

  async wasDeleted(editor: EditorController): Promise<void> {
    if (this.getMediaComment()) (await editor.use('pinController'))?.deleteMediaFeedback(this);
  }

  protected override get news(): PinEntry[] {
    // Replies never count as unread here. Without entries, `[[]]` flattens to an empty list.
    return [this.getMediaComment() ?? []].flat();
  }
}
