import type { PinEntry } from '#contract/records/PinEntry.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { ThreadPin } from './ThreadPin.ts';

/** A pin whose thread begins with a recording. */
export abstract class MediaPin extends ThreadPin {
  abstract readonly medium: 'audio' | 'video';

  getMediaComment(): PinEntry | undefined {
    return this.entries.find(({ duration }) => duration !== undefined) ?? this.entries[0];
  }

  override async wasDeleted(editor: EditorController): Promise<void> {
    if (this.getMediaComment()) (await editor.use('pinController'))?.deleteMediaFeedback(this);
  }

  protected override get news(): PinEntry[] {
    return [this.getMediaComment() ?? []].flat();
  }
}
