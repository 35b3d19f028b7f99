import './dialogs.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { lastingAddress } from '#common/media/picture-address.ts';
import { adjacent, type CoverType } from '#contract/powerups/planning.ts';
import type { StoryboardPicture } from '#contract/powerups/storyboard/looks.ts';
import { type EntryList, frameOrder, type StoryboardFrame } from '#contract/powerups/storyboard.ts';
import { ItemDialog } from '../planning/ItemDialog.ts';
import type { FieldFileKind } from './draw-fields.ts';
import { type EntryOpening, EntrySource } from './EntrySource.ts';
import { frameSource } from './frame-source.ts';
import { PictureRequests } from './PictureRequests.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/** The dialogs on frames, characters and scenes. Each gives way to the library, and comes back. */
export class OpenedDialogs {
  readonly drawing: PictureRequests;
  /** The frame that still has the title which it was made with. */
  unnamedFrame = '';
  private readonly frames: ItemDialog<StoryboardFrame>;
  private readonly entries: Readonly<Record<EntryList, EntrySource>>;

  constructor(private readonly storyboard: QZ_StoryBoard_ID) {
    this.drawing = new PictureRequests(storyboard);
    this.frames = new ItemDialog(frameSource(storyboard, this));
    this.entries = {
      characters: new EntrySource(storyboard, 'characters', this),
      customScenes: new EntrySource(storyboard, 'customScenes', this),
    };
  }

  /** With `isUnnamed` the frame was only just added, as "Frame 3". */
  showFrame(id: string, isUnnamed = false): Promise<void> {
    this.unnamedFrame = isUnnamed ? id : '';
    return this.frames.show(id);
  }

  /** Shows a character or a named scene. Without an id it makes a new one, once that has a name. */
  showEntry(list: EntryList, id?: string, opening?: EntryOpening): Promise<void> {
    const source = this.entries[list];
    return source.dialog.show(source.begin(id, opening));
  }

  /** Adds an entry from within a frame. */
  addEntry(list: EntryList): void {
    this.frames.close();
    this.storyboard.addEntry(list);
  }

  step(frameId: string, dir: number): void {
    const { document: board } = this.storyboard;
    const ids = board ? frameOrder(board).map(({ frame }) => frame.id) : [];
    const next = adjacent(ids, frameId, dir);
    if (next) void this.storyboard.openFrame(next);
  }

  async pickFrameCover(coverType: CoverType, frameId: string): Promise<void> {
    const coverFileID = await this.storyboard.pickCover(coverType);
    if (coverFileID) this.storyboard.change('setframecover', { frameId, coverType, coverFileID });
    await this.comeBack(frameId);
  }

  /** Lets the user pick a file for one of their own fields. */
  async pickFile(frameId: string, fieldId: string, kind: FieldFileKind): Promise<void> {
    this.frames.close();
    const file = await (await this.storyboard.editor.use('imageController'))?.pick('Choose a file', kind);
    if (file) this.storyboard.change('setframefield', { frameId, fieldId, value: lastingAddress(file.id) });
    await this.comeBack(frameId);
  }

  async pickEntryPicture(list: EntryList, id: string): Promise<void> {
    const source = this.entries[list];
    const { dialog } = source;
    const wasOpen = dialog.isOpen;
    if (wasOpen) dialog.close();
    else source.begin(id);
    const imageID = await this.storyboard.pickCover('image');
    if (imageID) source.setPicture(id, lastingAddress(imageID));
    if (wasOpen && source.find(id)) await dialog.show(id);
  }

  /** The button that draws with AI, if that is possible for this storyboard. */
  drawingButton(kind: StoryboardPicture, id: string): TemplateResult | typeof nothing {
    if (!this.drawing.isOffered) return nothing;
    return html`<button class="qz-btn" @click=${() => this.drawing.open(kind, id)}>${icon('sparkles')}Generate with AI</button>`;
  }

  /** A co-editor may have deleted it meanwhile. */
  private async comeBack(frameId: string): Promise<void> {
    if (this.storyboard.findItem(frameId)) await this.frames.show(frameId);
  }
}
