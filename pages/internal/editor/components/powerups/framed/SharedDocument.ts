import type { DocumentFields } from '../../../../../../contract/powerups/frame.ts';
import { mergeTexts } from '../../../model/sharing/merge.ts';

/** Knows which text a page has, so that a save that crosses another change loses neither. */
export class SharedDocument {
  private revision = 0;
  /** What the page has made of each text that it may still be working on, by its revision. */
  private readonly texts = new Map<number, string>();

  /** What the page has, or will have when all that was sent has arrived. */
  get oldData(): string | undefined {
    return this.texts.get(this.revision);
  }

  send(data: string): DocumentFields {
    this.texts.set(++this.revision, data);
    // A page is never that far behind, and one that only shows never says where it is.
    this.texts.delete(this.revision - 20);
    return { data, revision: this.revision };
  }

  /** The stored text with what the user has changed in the page. */
  merge({ data, revision = this.revision }: DocumentFields, stored: string, sets?: readonly string[]): string {
    const base = this.texts.get(revision) ?? stored;
    for (const older of this.texts.keys()) if (older < revision) this.texts.delete(older);
    this.texts.set(revision, data);
    return data === base ? stored : mergeTexts(base, data, stored, sets);
  }
}
