/*
 * Builds the menu of places a picture can come from besides the library, and runs the search
 * dialog behind two of its entries. `sourceItems` first learns which searches are available and
 * what the power-ups offer, then makes one entry for each name, in the order of `names`. A search
 * entry leads to `findPicture`, which downloads the chosen photo while its dialog is still open.
 * The file then goes to `take`, so storing it is the caller's part.
 */
import '#subjects/workspaces/decoration/decoration.css';
import { html } from 'lit';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { tellProblem } from '#common/problems.ts';
import { searchField } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { Photo } from '#contract/covers.ts';
import {
  downloadFromWeb,
  downloadPhoto,
  PhotoSearch,
  pictureSearches,
  WebPictureSearch,
} from '#subjects/workspaces/decoration/PhotoSearch.ts';
import type { PagedListing } from '#subjects/workspaces/PagedListing.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { powerupItems } from '../../window/powerup-items.ts';

/**
 * The sources of pictures, with their names in an editor. All but `here`, the library itself, and `ai` are power-ups that a store may have.
 */
export type SourceNames = Readonly<Partial<Record<Source, string>>>;
type Source = 'dropbox' | 'gdrive' | 'bing' | 'unsplash' | 'globalimage' | 'ai' | 'here';

interface Given {
  readonly editor: EditorController;
  /** Takes the picture that the user has found. */
  readonly take: (file: File) => unknown;
  readonly generate: () => unknown;
}

/** The menu items of all sources, by their names. Those for which this service has no server or power-up say so. */
export async function sourceItems(names: SourceNames, { editor, take, generate }: Given): Promise<MenuItem[]> {
  // Both are asked at once. If the question about the searches fails, neither counts as available
  // and the menu still comes; a failure of the power-ups rejects the whole call.
  const [searches, powerups] = await Promise.all([
    pictureSearches().catch(() => ({ photos: false, web: false })),
    powerupItems(editor, names, () => Object.assign(qz_main.powerupController ?? {}, { powerupFromImageSection: true })),
  ]);
  return (Object.entries(names) as [Source, string][]).map(([source, label], index): MenuItem => {
    if (source === 'here') return { label, checked: true };
    if (source === 'ai') return { label, run: () => void generate() };
    const photoFile = async (photo: Photo) => (await downloadPhoto(photo)).file;
    if (source === 'unsplash' && searches.photos)
      return { label, run: () => void findPicture(label, (redraw) => new PhotoSearch(redraw), photoFile, take) };
    if (source === 'bing' && searches.web)
      return { label, run: () => void findPicture(label, (redraw) => new WebPictureSearch(redraw), downloadFromWeb, take) };
    // Reached also by `unsplash` and `bing` when their search is not available. The item is taken
    // by position, so `powerupItems` has to answer one for each name in the same order, `here` and
    // `ai` included.
    return powerups[index];
  });
}

/** Asks for a picture of a search, and hands over its file. */
async function findPicture(
  title: string,
  make: (redraw: () => void) => PagedListing<Photo>,
  download: (photo: Photo) => Promise<File>,
  take: (file: File) => unknown,
): Promise<void> {
  // Empty until the dialog first draws its body, so a redraw that the listing asks for before then
  // does nothing.
  let shown: Dialog<File> | undefined;
  let isFetching = false;
  const listing = make(() => shown?.redraw());
  const choose = async (photo: Photo) => {
    isFetching = true;
    shown?.redraw();
    const file = await download(photo).catch(tellProblem);
    // Reset before either branch: without a file the dialog stays open, and its redraw must no
    // longer show the busy line, so that another picture can be chosen.
    isFetching = false;
    if (file) shown?.close(file);
    else shown?.redraw();
  };
  const button = (
    photo: Photo,
  ) => html`<button aria-label="${photo.description || 'Picture'}, by ${photo.photographer}" @click=${() => choose(photo)}>
    <img src=${seenThroughService(photo.thumbnailURL)} alt="" loading="lazy" /><small class="qz-clip">${photo.photographer}</small>
  </button>`;
  listing.open();
  const file = await openDialog<File>({
    title,
    width: 640,
    body: (dialog) => {
      shown = dialog;
      return html`<div class="images-picker">
        <div class="qz-side-tools">${searchField('Search pictures', { value: listing.typed, write: (text) => listing.search(text) })}</div>
        ${isFetching ? busyLine('Fetching the picture') : ''}
        <div class="qz-scroll" @scroll=${listing.followScroll}>
          <div class="decoration-pictures images-found">${listing.items.map(button)}</div>
          ${listing.drawFoot(listing.searchText ? 'No picture matches.' : '')}
        </div>
      </div>`;
    },
  });
  if (file) await take(file);
}
