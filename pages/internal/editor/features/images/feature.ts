import { nothing } from 'lit';
import { isTextField, targetOf } from '#common/utils/focus.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_ImageComp } from '../../components/pictures/QZ_ImageComp.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';
import type { ImageController } from './ImageController.ts';

const pictures = new Lazy('imageController', async () => (await import('./ImageController.ts')).ImageController);

/** The data type under which a dragged library entry carries "qzImgItem" and its id. */
export const draggedPicture = 'qzimagecomp';

const refresh = () => qz_main.imageController?.refresh();
const leaveCropMode = (editor: EditorController) => (editor.CROPMODE || editor.PANNINGMODE) && editor.disableCropMode();

/** Pictures can be dropped, pasted, picked and viewed. */
export const imagesWithoutPanel = (controller: Lazy<'imageController'>): Feature => ({
  controller,
  parts: { overCanvas: () => qz_main.imageController?.uploadCard() ?? nothing },
  keys: { selection: { Escape: leaveCropMode, Enter: leaveCropMode } },
  receivers: {
    addImage: refresh,
    refreshImageListing: refresh,
    // It may come late, and somebody else have given another name since.
    renameImage: refresh,
    delImage: controller.run((library, { imageID }: { imageID: string }) => library.showDeleted(imageID)),
  },
  reconnected(editor) {
    qz_main.imageController?.cancelImageUpload();
    refresh();
    for (const component of editor.loadedPages.flatMap(({ childComponents }) => childComponents.data))
      if ('retryMissing' in component) (component as QZ_ImageComp).retryMissing();
  },
  start(editor) {
    qz_main.loadPictureViewer = () => import('#subjects/picture-viewer/QZ_PictureViewer.ts');
    followDrops(editor, controller);
    followPastes(editor, controller);
  },
});

/** The project's image library. */
export const imageLibrary: Feature = {
  ...imagesWithoutPanel(pictures),
  panel: {
    id: 'qzNavImagesBtn',
    title: 'Images',
    icon: 'photo',
    key: '4',
    tools: pictures.draw((library) => library.panelTools()),
    content: pictures.draw((library) => library.panelContent()),
  },
};

function followDrops(editor: EditorController, controller: Lazy<'imageController'>): void {
  const follow = (event: DragEvent) => {
    const { dataTransfer: data, clientX, clientY } = event;
    if (event.defaultPrevented || !data?.types.some((type) => type === 'Files' || type === draggedPicture)) return;
    // Left alone, the window would open the file in place of the editor.
    event.preventDefault();
    data.dropEffect = editor.isHandlingPointer ? 'copy' : 'none';
    if (event.type !== 'drop' || !editor.isHandlingPointer) return;
    const [files, entry] = [[...data.files], data.getData(draggedPicture)];
    const [at, target] = [editor.canvas.toPage({ clientX, clientY }, editor.SCALE), editor.loadedComponentAt(event)];
    bring(editor, controller, (library, hasGoneOn) =>
      entry ? library.dropEntry(entry, at, target) : library.handleEditorPageFileDrop(files, at, target, { hasGoneOn }),
    );
  };
  for (const type of ['dragover', 'drop'] as const) editor.canvas.holder.addEventListener(type, follow, { signal: editor.lifetime });
}

function followPastes(editor: EditorController, controller: Lazy<'imageController'>): void {
  const paste = (event: ClipboardEvent) => {
    const files = [...(event.clipboardData?.files ?? [])].filter(({ type }) => type.includes('image'));
    // To read the texts takes the browser long where thousands of things were copied.
    if (files.length === 0) return;
    // Spreadsheet programs put a picture of the copied cells beside them, also of a single one.
    const hasCells = /\t|<td\b/.test(['text/plain', 'text/html'].map((type) => event.clipboardData?.getData(type)).join());
    if (hasCells || !editor.hasKeys || isTextField(targetOf(event))) return;
    // The canvas would paste the components that it copied last.
    event.stopPropagation();
    bring(editor, controller, (library, hasGoneOn) => library.pasteFiles(files, hasGoneOn));
  };
  addEventListener('paste', paste, { capture: true, signal: editor.lifetime });
}

/** The keys that are pressed next are for what comes. An upload tells by itself of what would be lost. */
function bring(
  editor: EditorController,
  controller: Lazy<'imageController'>,
  place: (library: ImageController, hasGoneOn: () => boolean) => Promise<unknown>,
): void {
  const hasGoneOn = editor.editManager.watchUser();
  const coming = controller.load().then((library) => library && place(library, hasGoneOn));
  editor.editManager.expect(coming, { isFetched: true, takesLetters: false, loss: '' });
  coming.catch(reportError);
}
