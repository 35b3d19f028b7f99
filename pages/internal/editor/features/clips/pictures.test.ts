/*
 * Runs the bringing of clips against a canvas from `canvasAtHand`, with fake sources that return
 * captured paint as JSON. The first test follows pictures from download to the image components of
 * a page, the second follows names from a page into the texts of a mood board, and the third goes
 * through `targetsOf` to see that a role without editing rights stops everything before a file is
 * read.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { QZ_ImageManager } from '#common/managers.ts';
import type { Clip } from '#contract/clips.ts';
import type { PaintedElement } from '#contract/paint-object.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { imageLibrary } from '../images/feature.ts';
import { bringMoodBoard } from './bring-mood-board.ts';
import { bringScreens } from './bring-screens.ts';
import { ClipPictures } from './ClipPictures.ts';
import { targetsOf } from './targets.ts';

test('pictures of a page go into the library, four at a time; one that cannot be had keeps its own address', async () => {
  const { editor } = await canvasAtHand(imageLibrary);
  Object.assign(editor.store as object, { files: { list: async () => [], add: async () => {} } });
  editor.saveProject = async () => undefined as never;
  // `running` counts the downloads under way and `most` keeps the highest count, which shows
  // whether the limit of four is both kept and used.
  let [running, most] = [0, 0];
  const picture = btoa('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>');
  Object.assign(QZ_ImageManager, {
    async downloadImageGenUI(url: string) {
      most = Math.max(most, ++running);
      // The wait keeps a download open long enough for others to start beside it; `most` would say
      // little without that overlap.
      await new Promise((resolve) => setTimeout(resolve, 10));
      running--;
      // Thrown after the count has gone down, so the failed download does not look as if it were
      // still running.
      if (url.endsWith('lost')) throw new Error('This address holds no picture.');
      return { data: picture, mimeType: 'image/svg+xml' };
    },
  });
  // Seven pictures with six addresses: the second "5" has to share the stored image of the first,
  // and "lost" cannot be had.
  const names = ['1', '2', '3', '4', '5', '5', 'lost'];
  const paint = names.map((name, index) => {
    const bounds = { left: 10, top: 40 * index, width: 60, height: 30 };
    return { container: { type: 'img', bounds, styles: {} } as PaintedElement, src: `https://fern.co/${name}` };
  });
  const clip = { uid: 'fern', label: 'Fern', parts: { paint: 'fern/paint' }, prompt: 'Calmer & lighter' } as Clip;
  const source = { has: () => true, getText: async () => JSON.stringify(paint), getFile: async () => new Blob() };
  const pictures = new ClipPictures(editor);
  const page = editor.page as QZ_Page;
  const wanted = { editor, page, pictures, clips: [clip], source, images: true, sketchy: false, prompt: '' };
  expect(await bringScreens(wanted)).toEqual([clip]);
  // An empty string becomes an empty array, which `flatMap` drops, so only components with an
  // image remain.
  const shown = page.childComponents.data.flatMap((component) => String(Reflect.get(component, 'imageID') ?? '') || []);
  // Stored ids differ from run to run, so the long part before the ending is replaced by one word.
  // The lost address has a colon near its start and does not match.
  expect(shown.map((id) => id.replace(/^[\w-]{30,}/, 'stored'))).toEqual([...Array(6).fill('stored.svg'), 'https://fern.co/lost']);
  // Six different values are five stored images and the lost address.
  expect([new Set(shown).size, most, pictures.total]).toEqual([6, 4, 0]);
  // What the user has written to the page stands on a note, which is no part of the screen.
  expect(page.childComponents.data.at(-1)).toMatchObject({ NAME: 'QZ_Note2', text: 'Calmer &amp; lighter', ANNOTATION: true });
});

test('what a page calls its fonts and itself is no markup on a mood board', async () => {
  const { editor } = await canvasAtHand(imageLibrary);
  editor.saveProject = async () => undefined as never;
  // The family name is markup on purpose. It should come out escaped, followed by the size, as the
  // text of the specimen.
  const styles = { fontFamily: ['<img src=x>'], fontSize: { number: 20 }, color: 0x112233ff };
  const bounds = { left: 0, top: 0, width: 90, height: 20 };
  const paint = [{ container: { type: 'p', bounds, styles, textNodes: [{ text: 'Fern', textBounds: [{ text: 'Fern', bounds }] }] } }];
  const clip = { uid: 'fern', label: '<b>Fern</b> & Co', parts: { paint: 'fern/paint' }, prompt: '' } as unknown as Clip;
  const source = { has: () => true, getText: async () => JSON.stringify(paint), getFile: async () => new Blob() };
  const page = editor.page as QZ_Page;
  const wanted = { editor, page, pictures: new ClipPictures(editor), clips: [clip], source, images: true, sketchy: false, prompt: '' };
  expect(await bringMoodBoard(wanted)).toEqual([clip]);
  const texts = page.childComponents.data.flatMap((component) => String(Reflect.get(component, 'text') ?? '') || []);
  expect(texts).toEqual(expect.arrayContaining(['&lt;b&gt;Fern&lt;/b&gt; &amp; Co', '&lt;img src=x&gt; 20px']));
});

test('who only looks at a board brings no clips onto it, whatever has led there', async () => {
  const { editor } = await canvasAtHand(imageLibrary);
  // Comes before `bring`, which looks at the editor's rights when it is called.
  editor.takeRole('Reviewer');
  const getFile = vi.fn(async () => new Blob());
  const clip = { uid: 'fern', label: 'Fern', parts: { video: 'fern/video' } } as Clip;
  const source = { has: () => true, getText: async () => '', getFile };
  // Editor, page and pictures are missing here because `targetsOf` adds them.
  const wanted = { clips: [clip], source, images: true, sketchy: false, prompt: '' };
  // If the target were not offered, the result would be undefined and not an empty list, so the
  // test also shows that it is there.
  expect(await targetsOf(editor, 'mindcove', new ClipPictures(editor)).videomaker?.bring(wanted)).toEqual([]);
  expect(getFile).not.toHaveBeenCalled();
});
