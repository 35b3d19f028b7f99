import { QZ_ProjectManager } from '#common/managers.ts';
import { thumbnailAddress } from '#common/media/picture-address.ts';
import { uploadFile } from '#common/remote.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';
import { signIn } from './support/sign-in.ts';

const editor = await openEditor();
const places = Array.from({ length: 60 }, (_, index) => ({ x: (index % 10) * 100, y: Math.floor(index / 10) * 100 }));

const { user } = await signIn();
const project = editor.projectObj?.id ?? '';
await QZ_ProjectManager.create(user, { id: project, title: 'Photos', projectType: 'uidrawing', drawingType: 'wireframe' });
for (const index of places.keys()) await uploadFile('upload', { project, uid: `p${index}`, filename: 'photo.jpg' }, await takePhoto(index));

/** Opening a page of 60 photos of 12 megapixels that show small, against as many bare `img` with their thumbnails. */
export default {
  limit: 1.5,
  pairs: 5,
  ours: timed(() => {
    const components = places.map(({ x, y }, index) => {
      const size = '<obj><prop name="width" type="Number">4000</prop><prop name="height" type="Number">3000</prop></obj>';
      const settings = `<property name="imageID" type="String">p${index}</property><property name="originalEsize" type="Object">${size}</property>`;
      return `<component type="QZ_ImageComp" eid="i${index}" cid="i${index}" x="${x}" y="${y}" w="80" h="60"><settings>${settings}</settings></component>`;
    });
    return editor.show(`<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`);
  }),
  bare: timed(() => {
    const style = ({ x, y }: { x: number; y: number }) => `position: absolute; left: ${x}px; top: ${y}px; width: 80px; height: 60px`;
    editor.canvas.pages.innerHTML = places
      .map((place, index) => `<img src="${thumbnailAddress(`p${index}`)}" style="${style(place)}">`)
      .join('');
  }),
} satisfies Benchmark;

function timed(fill: () => unknown): () => Promise<number> {
  return async () => {
    editor.clear();
    await painted();
    return elapsed(async () => {
      await fill();
      await painted();
      const pictures = [...editor.canvas.pages.querySelectorAll('img')];
      if (pictures.length !== places.length) throw new Error(`${pictures.length} photos show`);
      await Promise.all(pictures.map((picture) => picture.decode()));
      await painted();
    });
  };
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
