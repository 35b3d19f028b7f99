import { html } from 'lit';
import { lastingAddress } from '#common/media/picture-address.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { services } from '#editor/model/services.ts';

export const isSvgUrl = (url: string): boolean => /\.svg($|[?#])/i.test(url);
export const isVideoUrl = (url: string): boolean => /\.(webm|mp4|mov)($|[?#])/i.test(url);

/** The thumbnail of a video has no ending. */
export function getMediaThumbnail(mediaUrl = ''): string {
  return isSvgUrl(mediaUrl)
    ? mediaUrl
    : mediaUrl
        .replace('.webm', '')
        .replace(/\.(mp4|mov$)/, '')
        .replace('/images/', '/images/thumbnails/');
}

/** What the user takes from the library, as a widget stores it: its address, or in a project file its id. */
export async function pickMedia(orVideo = false): Promise<string | undefined> {
  const library = await qz_main.editorController?.use('imageController');
  const image = await (orVideo ? library?.pick('Choose a picture or a video', 'image', 'video') : library?.pick());
  return image && lastingAddress(image.id);
}

export function showMediaModal(mediaUrl = ''): void {
  if (!mediaUrl) return;
  const type = mediaUrl.includes('.webm') ? 'video/webm' : 'video/mp4';
  void openDialog({
    title: isVideoUrl(mediaUrl) ? 'Video' : 'Picture',
    width: 900,
    closesOutside: true,
    body: () =>
      isVideoUrl(mediaUrl)
        ? html`<video class="widget-media" controls><source src=${mediaUrl} type=${type} />Your browser does not support the video tag.</video>`
        : html`<img class="widget-media" src=${mediaUrl} alt="" />`,
    footer: (dialog) => html`<button class="qz-btn is-large" autofocus @click=${() => dialog.close()}>Close</button>`,
  });
}

/** A stored text for a template of the store, whose pictures lie in its own folder; null when it stays as it is. */
export function withStorePictures(text: unknown, storeTemplateID: string): string | null {
  const project = services().editorController?.projectObj;
  const folder = `/lattico/company/${project?.company}/projects/${project?.id}/images/`;
  return project && typeof text === 'string' && text.includes(folder)
    ? text.split(folder).join(`/lattico/store/${storeTemplateID}/images/`)
    : null;
}
