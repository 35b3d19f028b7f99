/*
 * Lets the user change a workspace's cover, or name a new workspace under an offered one. The
 * dialog keeps a single form with three tabs: built-in covers, an upload panel and a photo search.
 * A built-in cover is applied at once and leaves the dialog open, whereas an upload, a removal or
 * a photo closes it on success. All three share the dialog's redraw, so a change in any of them
 * draws the whole form again.
 */
import './decoration.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { askText, confirm } from '#common/widgets/questions.ts';
import { tabs } from '#common/widgets/tabs.ts';
import { largestCover, type Photo } from '#contract/covers.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { attempt } from '../attempt.ts';
import { chooseCover, listCovers, offerCover, removeCover, spaceWithCover, uploadCover } from './covers.ts';
import { downloadPhoto, PhotoSearch } from './PhotoSearch.ts';
import { UploadPanel } from './UploadPanel.ts';

/**
 * The keys identify the tabs in the form's state; the values are their labels.
 */
const names = { builtIn: 'Gallery', custom: 'Upload', photos: 'Unsplash' };

/** Lets the user change the cover. With `mayReposition` it answers true when they want to move the picture instead. */
export async function openCoverDialog(space: QZ_Atelion, mayReposition = false): Promise<boolean> {
  // Loaded before the dialog opens, so the gallery never has to draw a waiting state.
  const covers = await listCovers();
  let form: CoverForm | undefined;
  const answer = await openDialog<boolean>({
    title: 'Cover art',
    width: 640,
    body(dialog) {
      // The body can be drawn many times, but the form is made once. A new one at each redraw
      // would lose the open tab, the search and the picture waiting to be saved. It is made here
      // because it needs the dialog.
      form ??= new CoverForm(space, covers, dialog);
      return form.draw();
    },
    footer: (dialog) => html`
      ${mayReposition ? html`<button class="qz-btn is-large" @click=${() => dialog.close(true)}>${icon('arrows-vertical')}Reposition</button>` : nothing}
      <span class="qz-grow"></span><button class="qz-btn is-large" @click=${() => dialog.close()}>Done</button>`,
  });
  // Only the Reposition button closes with true; Done closes without a value and so answers false.
  return answer === true;
}

/** Asks for the name of a new workspace, under the cover that it will get. */
export async function askNewSpace(): Promise<{ title: string; coverArt?: string } | undefined> {
  const coverArt = await offerCover();
  // Without an offered cover the question simply has no picture above it.
  const head = coverArt && html`<img class="decoration-offer" src=${spaceWithCover(coverArt).coverArtImage} alt="" />`;
  const title = await askText('New space', { label: 'Name', action: 'Create', longest: longestTitle, head });
  // No title, whether missing or empty, means that no workspace is wanted, and the offered cover
  // is dropped with it.
  return title ? { title, coverArt } : undefined;
}

class CoverForm {
  private tab: keyof typeof names;
  private readonly upload: UploadPanel;
  private readonly photos: PhotoSearch;
  /**
   * While this is set, a waiting line replaces the photo list, so no second photo can be picked.
   */
  private isTakingPhoto = false;

  constructor(
    private readonly space: QZ_Atelion,
    private readonly covers: string[],
    private readonly dialog: Dialog<boolean>,
  ) {
    const redraw = () => dialog.redraw();
    // Opens on the tab that the present cover came from, as far as that is known: a photo is saved
    // as an upload and so opens that tab too.
    this.tab = space.isCustomCoverArt ? 'custom' : 'builtIn';
    this.photos = new PhotoSearch(redraw);
    this.upload = new UploadPanel(
      {
        largest: largestCover,
        hint: 'Drop a picture here. One that is 2000 pixels wide looks best.',
        // A built-in cover counts as no upload here, so the panel neither previews it nor offers
        // to remove it.
        current: () => (space.isCustomCoverArt ? space.coverArtImage : ''),
        save: (picture) => this.closeAfter(uploadCover(space, picture)),
        remove: () => this.closeAfter(removeCover(space)),
        redraw,
      },
      dialog.lifetime,
    );
  }

  draw(): TemplateResult {
    const write = (tab: keyof typeof names) => {
      this.tab = tab;
      // The form never starts on the photos, so picking their tab is the one moment at which the
      // listing has to be opened.
      if (tab === 'photos') this.photos.open();
      this.dialog.redraw();
    };
    // The entries are functions so that only the open tab is drawn.
    const content = { builtIn: () => this.gallery(), custom: () => this.upload.draw(), photos: () => this.photoList() }[this.tab]();
    return tabs('Source', { value: this.tab, write }, names, html`<div class="decoration-pane">${content}</div>`);
  }

  private gallery(): TemplateResult {
    const { space } = this;
    const button = (id: string, index: number) =>
      html`<button
        aria-label="Cover ${index + 1}"
        aria-pressed=${!space.isCustomCoverArt && space.customCoverID === id}
        @click=${() => chooseCover(space, id).then(() => this.dialog.redraw())}
      >
        <img src=${spaceWithCover(id).coverArtThumbImage} alt="" />
      </button>`;
    return html`<div class="qz-scroll"><div class="decoration-pictures">${this.covers.map(button)}</div></div>`;
  }

  private photoList(): TemplateResult {
    const { photos } = this;
    if (this.isTakingPhoto) return html`<div class="decoration-upload">${busyLine('Fetching the photo')}</div>`;
    const button = (photo: Photo) =>
      html`<button aria-label="${photo.description || 'Photo'}, by ${photo.photographer}" @click=${() => this.takePhoto(photo)}>
        <img src=${photo.thumbnailURL} alt="" loading="lazy" /><small class="qz-clip">${photo.photographer}</small>
      </button>`;
    // Scrolling the list drives its paging, so the handler must sit on the element that scrolls,
    // with the foot inside it after the pictures.
    return html`${searchField('Search photos', { value: photos.typed, write: (text) => photos.search(text) })}
      <div class="qz-scroll" @scroll=${photos.followScroll}>
        <div class="decoration-pictures">${photos.items.map(button)}</div>
        ${photos.drawFoot('No photo matches.')}
      </div>`;
  }

  private async takePhoto(photo: Photo): Promise<void> {
    if (!(await confirm('Set this image as cover art?', { action: 'Set as cover' }))) return;
    this.isTakingPhoto = true;
    this.dialog.redraw();
    // The promise is kept because attempt() is used here only for a yes or no. Awaiting it again
    // gives the picture without a second download.
    const download = downloadPhoto(photo);
    if (await attempt('The photo could not be fetched.', download)) await this.closeAfter(uploadCover(this.space, await download));
    // Reached after a failed download or an unsuccessful upload too, so the list comes back and
    // another photo can be tried.
    this.isTakingPhoto = false;
    this.dialog.redraw();
  }

  /**
   * The dialog closes only if the work answers true; otherwise it stays open for another try.
   */
  private async closeAfter(work: Promise<boolean>): Promise<void> {
    if (await work) this.dialog.close();
  }
}
