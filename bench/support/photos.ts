import { QZ_ProjectManager } from '#common/managers.ts';
import { uploadFile } from '#common/remote.ts';
import type { Box } from '#common/utils/geometry.ts';
import { elapsed } from '../benchmark.ts';
import { type openEditor, painted } from './editor.ts';
import { signIn } from './sign-in.ts';

type Editor = Awaited<ReturnType<typeof openEditor>>;

/** Gives the editor's project a library of its own in the service. Answers the project's id. */
export async function openLibrary(editor: Editor): Promise<string> {
  const { user } = await signIn();
  const id = crypto.randomUUID();
  await QZ_ProjectManager.create(user, { id, title: 'Pictures', projectType: 'uidrawing', drawingType: 'wireframe' });
  Object.assign(editor.projectObj as object, { id });
  return id;
}

/** Puts so many photos of 12 megapixels, all different, into the project's library: `p0`, `p1` and so on. */
export async function uploadPhotos(editor: Editor, count: number): Promise<void> {
  const project = await openLibrary(editor);
  for (let index = 0; index < count; index++)
    await uploadFile('upload', { project, uid: `p${index}`, filename: 'photo.jpg' }, await takePhoto(index));
}

/** One side of a benchmark: the time until so many pictures show, which `fill` puts onto the empty canvas. */
export function timed(editor: Editor, count: number, fill: () => unknown): () => Promise<number> {
  return async () => {
    editor.clear();
    await painted();
    return elapsed(async () => {
      await fill();
      const pictures = editor.canvas.pages.getElementsByTagName('img');
      // With hundreds of pictures, only some begin to load with each frame.
      do await painted();
      while (pictures.length < count);
      await Promise.all(Array.from(pictures, (picture) => picture.decode()));
      await painted();
    });
  };
}

/** The bare counterpart of a page of pictures. */
export function fillBare(editor: Editor, places: readonly Box[], addressOf: (index: number) => string): void {
  const style = ({ x, y, width, height }: Box) => `position: absolute; left: ${x}px; top: ${y}px; width: ${width}px; height: ${height}px`;
  editor.canvas.pages.innerHTML = places.map((place, index) => `<img src="${addressOf(index)}" style="${style(place)}">`).join('');
}

async function takePhoto(index: number): Promise<File> {
  const canvas = new OffscreenCanvas(4000, 3000);
  const context = canvas.getContext('2d');
  for (let spot = 0; spot < 500; spot++) {
    if (context) context.fillStyle = `hsl(${(index * 31 + spot * 7) % 360} 60% 50%)`;
    context?.fillRect((spot * 977) % 4000, (spot * 613) % 3000, 600, 400);
  }
  return new File([await canvas.convertToBlob({ type: 'image/jpeg' })], 'photo.jpg');
}
