/*
 * Puts together the preview of a design file from a controller that holds its state and a viewer
 * chosen by the project's category. The bar, the stage and the side panel are drawn from both and
 * handed to `file.open`. With them goes `start`, which ties the keys, the rule for narrow windows
 * and the storing of unfinished texts to one abort signal.
 */
import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { styleMap } from 'lit/directives/style-map.js';
import { tellProblem } from '#common/problems.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { fetchFromService } from '#common/remote.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { toggleButton, toolButton } from '#common/widgets/fields/choices.ts';
import { DesignFilesController } from './DesignFilesController.ts';
import { commentButton } from './review/threads.ts';
import { videoComments } from './review/video-comments.ts';
import { defaultBackground, settingsPanel } from './settings-panel.ts';
import { AudioViewer } from './viewers/AudioViewer.ts';
import { PdfViewer } from './viewers/PdfViewer.ts';
import { PictureViewer } from './viewers/PictureViewer.ts';
import { VideoViewer } from './viewers/VideoViewer.ts';
import type { Viewer } from './viewers/Viewer.ts';

/** Shows a design file over the whole window, at its master version, until the user closes it. */
export function openDesignFilePreview(project: QZ_Project): Promise<void> {
  const file = new DesignFilesController(project);
  // A category without an entry in `viewers` gets the `PictureViewer`. That table is declared
  // further down, which works because this runs only after the module has loaded.
  const viewer: Viewer = new (viewers[project.category] ?? PictureViewer)(file);
  const { designfileCommentsController: comments } = file;

  const toggleSide = (isShown: boolean) => {
    file.showsSide = isShown;
    file.redraw();
  };
  const bar = () => html`<span class="qz-quiet qz-clip qz-grow">${file.selectedDesignFileVersion.version}</span>
    ${file.comparison?.isShown ? file.comparison.tools() : viewer.tools?.()}${viewer.takesComments ? commentButton(comments) : nothing}
    ${toolButton('Download original', 'download', () => download(file).catch(tellProblem))}
    ${toggleButton('Side panel', { value: file.showsSide, write: toggleSide }, 'layout-sidebar-right-collapse')}${file.shareButton()}`;

  const side = () => (viewer instanceof VideoViewer && comments.COMMENT_MODE ? videoComments(comments, viewer) : settingsPanel(file));
  // A comparison takes the place of the viewer on the stage. `keyed` makes new elements for
  // another version, so that nothing they hold, such as how far a video has played, carries over.
  const body = () => html`<div class="design-preview">
    <div class="qz-well design-stage ${file.background === 'transparent' ? 'is-checked' : ''}" style=${styleMap({ backgroundColor: colorOf(file) })}
      tabindex="-1" autofocus>
      ${file.comparison?.isShown ? file.comparison.draw() : keyed(file.selectedDesignFileVersion.id, viewer.draw())}
    </div>
    ${file.showsSide ? html`<aside class="design-side qz-scroll">${side()}</aside>` : nothing}
  </div>`;

  const start = (signal: AbortSignal) => {
    document.addEventListener('keydown', (event) => useKey(event, file, viewer), { signal });
    matchMedia('(width < 992px)').addEventListener('change', ({ matches }) => matches && comments.closeCommentMode(), { signal });
    // A field that goes with its dialog, or with the window, does not report that it was left.
    const store = () => Promise.all([file.saveNotesHandler(), comments.editCommentSubmitHandler()]);
    joinUnfinished({ store }, signal);
    // An abort does not wait for the promises of its listeners, so both saves may still be running
    // afterwards.
    signal.addEventListener('abort', store);
  };
  return file.open({ bar, body, start });
}

const viewers: Record<string, new (file: DesignFilesController) => Viewer> = { video: VideoViewer, audio: AudioViewer, pdf: PdfViewer };

/**
 * 'transparent' yields no colour, which leaves the stage to its `is-checked` class; a value other
 * than the two names is used as the colour itself.
 */
const colorOf = ({ background }: DesignFilesController) =>
  background === 'default' ? defaultBackground : background === 'transparent' ? undefined : background;

function useKey(event: KeyboardEvent, file: DesignFilesController, viewer: Viewer): void {
  const { key, ctrlKey, metaKey, altKey, target } = event;
  // The listener sits on the document, so keys meant for an alert dialog, a menu or a popover over
  // the preview arrive here too and must be left alone.
  if (event.defaultPrevented || document.querySelector('[role="alertdialog"], .qz-menu:popover-open, .qz-popover:popover-open')) return;
  // This comes before the check for fields, so zooming works while the user types. '=' counts as
  // '+' because many keyboards have both on one key. For a viewer without `zoom` the browser keeps
  // its own.
  const zoom = (ctrlKey || metaKey) && { '+': 1, '=': 1, '-': -1 }[key];
  if (zoom && viewer.zoom) {
    event.preventDefault();
    viewer.zoom(zoom);
  }
  // From here on fields keep their keys: an arrow in a note moves the cursor and does not change
  // the version.
  if (ctrlKey || metaKey || altKey || (target as Element).matches('input, textarea, select')) return;
  const { designfileCommentsController: comments } = file;
  // On a picture a thread lies over it, also once its button has lost the focus.
  if (key === 'Escape' && file.project.category === 'image' && comments.place) {
    // Keeps the same press from also closing the dialog around the thread.
    event.preventDefault();
    comments.closeThread();
  }
  if (key === 'ArrowLeft' || key === 'ArrowRight') file.changeVersion(key === 'ArrowLeft');
}

async function download({ project, selectedDesignFileVersion: { previewURL, version, filetype } }: DesignFilesController): Promise<void> {
  const response = await fetchFromService(previewURL);
  // Without this check the body of an error answer would be saved as if it were the design.
  if (!response.ok) throw new Error('The file could not be downloaded.');
  // The ending comes from the media type: 'image/jpeg' gives 'jpeg' and then 'jpg', 'audio/x-wav'
  // gives 'wav', and 'image/svg+xml' gives 'svg', since `\w` stops at the plus sign.
  const [, kind = ''] = /\/(?:x-)?(\w+)/.exec(filetype) ?? [];
  const ending = { jpeg: 'jpg', mpeg: 'mp3' }[kind] ?? kind;
  downloadWithNotice(await response.blob(), `${sanitizeFilename(`${project.title} - ${version}`, 'Design file')}.${ending}`);
}
