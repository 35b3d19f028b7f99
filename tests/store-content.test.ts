/*
 * Checks the content that ships with the store against the real editor, and can also draw its
 * pictures. Templates and packs are loaded in the window by show, which reports property names
 * that the components do not know. Frame templates are put into a frame by fill and compared with
 * what the frame gives back. Items that are not redrawn must already have a picture; the others
 * are photographed and written into the source folders. The functions passed to evaluate travel as
 * text, so they may use only their argument and what the window offers, not imports or other
 * helpers here.
 */
import { writeFile } from 'node:fs/promises';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { TemplatedFrame } from '#editor/canvas/project/frame-templates/FrameTemplates.ts';
import { readFrameTemplatePicture, startingFrameTemplates } from '#service/managers/frame-templates/content/index.ts';
import { readStartingPicture, startingPacks, startingTemplates } from '#service/managers/packs/content/index.ts';
import { at, listPieces, type Pieces, writePieces } from '#service/managers/packs/content/pieces.ts';
import { openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

/** "1" draws all pictures again, another word those whose id holds it. */
const redrawn = process.env.QZ_REDRAW;
/**
 * Fixed, because the sheet is scaled to the window and the screenshot becomes the stored picture.
 */
const size = { width: 1280, height: 800 };

test('what the store starts with is made of kinds and properties that exist, and has its picture', async () => {
  const { editor } = await openProject(await shareApplication());
  await editor.setViewportSize(size);
  const items = [
    ...startingTemplates.map(({ id, pieces, isBoard }) => ({ id, pieces: pieces(), ground: isBoard ? '#F9FAFA' : '#EDF0F4' })),
    ...startingPacks.map(({ id, groups }) => ({ id, pieces: sheetOf(Object.values(groups()).flatMap(Object.values)), ground: '#F7F8FA' })),
  ];
  for (const { id, pieces, ground } of items) {
    // With QZ_REDRAW unset nothing is drawn; with "bank" only the items whose id contains "bank"
    // are.
    const isDrawn = redrawn === '1' || (redrawn !== undefined && id.includes(redrawn));
    // Pieces and names are listed in the same order, and show relies on this to match a component
    // with its properties by index.
    const given = { data: writePieces(pieces), names: listPieces(pieces).map(({ values }) => Object.keys(values)), ground, isDrawn };
    // A soft expectation notes the failure and goes on, so one run names every item that is wrong.
    expect.soft(await editor.evaluate(show, given), id).toEqual([]);
    if (!isDrawn) {
      expect.soft(await readStartingPicture(id), id).toBeDefined();
      continue;
    }
    // Fonts, icons and the hand-drawn lines are fetched when they are first drawn.
    await editor.waitForTimeout(700);
    await editor.evaluate(() => document.fonts.ready);
    const picture = await sharp(await editor.screenshot())
      .webp({ quality: 88 })
      .toBuffer();
    await writeFile(`service/managers/packs/content/pictures/${id}.webp`, picture);
  }
});

test('what frames start from is taken whole, and has its picture', async () => {
  const { editor } = await openProject(await shareApplication());
  for (const { slug, frame, page } of startingFrameTemplates) {
    const isDrawn = redrawn === '1' || (redrawn !== undefined && slug.includes(redrawn));
    const kept = (await editor.evaluate(fill, {
      kind: { design: 'QZ_Design_ID', wireframe: 'QZ_Wireframe_ID', videomaker: 'QZ_VideoMaker_ID' }[frame],
      page,
    })) as typeof page;
    // A video is kept whole, scene by scene.
    const scenes = (given: object): (typeof page)[] => Reflect.get(Reflect.get(given, 'doc') ?? given, 'pages') ?? [given];
    // Reduces a page to its width, its height and the sorted types of its elements, so a lost
    // element shows while a changed order does not.
    const parts = (given: object) =>
      scenes(given).map(({ w, h, els, nodes }) => [w, h, ...((els ?? nodes) as { type: string }[]).map(({ type }) => type).sort()]);
    expect.soft(parts(kept), slug).toEqual(parts(page));
    if (!isDrawn) {
      expect.soft(await readFrameTemplatePicture(slug), slug).toBeDefined();
      continue;
    }
    await editor.waitForTimeout(1000);
    const file = `service/managers/frame-templates/content/pictures/${slug}.webp`;
    const still = await editor.evaluate(stillOf);
    // Only a frame that offers media of its own gives a still; the others go on to the picture of
    // the selection.
    if (still) {
      await sharp(Buffer.from(still, 'base64')).resize(480, 480, { fit: 'inside' }).webp({ quality: 88 }).toFile(file);
      continue;
    }
    const { data, bar, width, height } = await editor.evaluate(picture);
    const drawn = sharp(Buffer.from(data, 'base64'));
    const whole = await drawn.metadata();
    // The picture is drawn at double size with an equal margin around it. For a frame of 500 by
    // 528 with a bar of 28 in a picture of 1040 by 1096, the margin is 20, and the cut starts at
    // 1096 - 20 - 1000 = 76, just below the bar.
    const margin = (whole.width - width * 2) / 2;
    const area = { left: margin, top: whole.height - margin - (height - bar) * 2, width: width * 2, height: (height - bar) * 2 };
    // Round corners stay open, for a library in either theme.
    await drawn.extract(area).resize(480, 480, { fit: 'inside' }).webp({ quality: 88 }).toFile(file);
  }
});

/** Runs in the window: a frame of this kind with a template in it is all that the page holds. Answers what it keeps of it. */
async function fill({ kind, page }: { kind: string; page: object }) {
  const editor = qz_main.editorController;
  // The list is copied before the loop, because removing a component changes the original.
  for (const component of [...(editor?.page?.childComponents.data ?? [])]) editor?.removeComponent(component);
  const component = await editor?.createComponent(kind, 40, 40);
  if (!editor || !component) throw new Error(`There is no ${kind}`);
  const frame = component as typeof component & { useTemplate(template: object, isSeed: boolean): void; getTemplatePage(): object };
  frame.useTemplate({ page }, true);
  // stillOf and picture both work on the selection, so fill has to run before them.
  editor.selectItems([frame]);
  return frame.getTemplatePage();
}

/** The picture of a selected video, as a PNG in base64, without what stands around it. */
function stillOf(): Promise<string | undefined> {
  const frame = qz_main.editorController?.selectedItems[0] as Partial<TemplatedFrame> | undefined;
  // A frame without getTemplateMedia answers undefined at once, or the caller would wait forever.
  return new Promise((resolve) => {
    if (frame?.getTemplateMedia)
      frame.getTemplateMedia(
        () => {},
        (media) => resolve(media?.picture),
      );
    else resolve(undefined);
  });
}

/** The picture of the selection as a PNG in base64, how high its title bar is, and its size. */
async function picture() {
  const editor = qz_main.editorController;
  // The 2 is the scale of the picture, and the cut in the test above counts on the same factor.
  const address = await (await editor?.use('exportController'))?.selectionAddress(2);
  const blob = await (await fetch(address ?? '', { credentials: 'include' })).blob();
  const url = await new Promise<string>((resolve) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => resolve(String(reader.result)));
    reader.readAsDataURL(blob);
  });
  const { width = 0, height = 0 } = editor?.selectionBox ?? {};
  // What follows the first comma of a data address is the bare base64.
  return { data: url.slice(url.indexOf(',') + 1), bar: Number(Reflect.get(editor?.selectedItems[0] ?? {}, 'TITLEBAR')), width, height };
}

/** Runs in the window: fills it with the components, and answers the properties that their kinds do not have. */
async function show({ data, names, ground, isDrawn }: { data: string; names: string[][]; ground: string; isDrawn: boolean }) {
  const editor = qz_main.editorController;
  const palette = await editor?.use('componentList');
  const placeable = await palette?.load({ n: '', l: '', data });
  // loaded stays as it is even when components is replaced below, since the names belong to it by
  // index.
  const loaded = placeable?.components ?? [];
  let components = loaded;
  // Connectors find their way only on a page.
  if (editor && components.some(({ CONNECTOR }) => CONNECTOR)) {
    // The page is emptied first, so that afterwards it holds nothing but this item.
    for (const component of [...(editor.page?.childComponents.data ?? [])]) editor.removeComponent(component);
    await editor.addDBComponent(data, 0, 0);
    editor.clearSelection();
    // Lets a frame begin and the tasks after it run, which gives the connectors time to settle.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    components = [...(editor.page?.childComponents.data ?? [])];
  }
  if (isDrawn) {
    // One sheet serves every item: it is found again by its id and its content replaced.
    const sheet = document.querySelector<HTMLElement>('#sheet') ?? document.body.appendChild(document.createElement('div'));
    const content = document.createElement('div');
    const width = Math.max(...components.map(({ x, width }) => x + width));
    const height = Math.max(...components.map(({ y, height }) => y + height));
    // The smallest factor wins. For a sheet of 1190 by 760 in a window of 1280 by 800, the choices
    // are 1.4, 0.99 and 0.96, so the height decides.
    const scale = Math.min(1.4, (innerWidth - 96) / width, (innerHeight - 72) / height);
    const [left, top] = [(innerWidth - width * scale) / 2, (innerHeight - height * scale) / 2];
    Object.assign(sheet, { id: 'sheet', style: `position: fixed; inset: 0; z-index: 9999; line-height: normal; background: ${ground}` });
    sheet.dataset.theme = 'light';
    content.style = `transform-origin: 0 0; transform: translate(${left}px, ${top}px) scale(${scale})`;
    content.append(...components.map(({ element }) => element));
    sheet.replaceChildren(content);
  }
  const unknown = (own: string[], index: number) => own.filter((name) => !(name in (loaded[index]?.defaults ?? {})));
  // A connector is loose when one of the ids it is joined to belongs to no component here.
  const loose = components.filter(({ joinedIds }) => joinedIds?.some((id) => !components.some(({ cid }) => cid === id)));
  if (loose.length > 0) return [`${loose.length} connectors are joined to nothing`];
  // The set names a property once per kind, however many components have it.
  return [...new Set(names.flatMap((own, index) => unknown(own, index).map((name) => `${loaded[index]?.NAME}.${name}`)))];
}

/** The components of a pack in three columns, as far as they fit. */
function sheetOf(all: Pieces[]): Pieces {
  const [step, gap, highest] = [390, 30, 760];
  const heights = [0, 0, 0];
  const sized = all.map((pieces) => {
    const boxes = listPieces(pieces).map(({ box }) => box);
    return { pieces, width: Math.max(...boxes.map(([x, , w]) => x + w)), height: Math.max(...boxes.map(([, y, , h]) => y + h)) };
  });
  // Taller pieces go first and the low ones fill what is left. A piece wider than a column, or 400
  // or more in height, is left out.
  return sized
    .filter(({ width, height }) => width <= step && height < 400)
    .sort((one, other) => other.height - one.height)
    .flatMap(({ pieces, height }) => {
      const top = Math.min(...heights);
      // The next piece goes to the shortest column, the leftmost of equals. Heights of 380, 300
      // and 300 fill the three columns, which then end at 410, 330 and 330, so a fourth piece goes
      // into the second at 330.
      const column = heights.indexOf(top);
      // What does not fit into the shortest column fits into none, but a lower piece after it
      // still may.
      if (top + height > highest) return [];
      heights[column] = top + height + gap;
      return at(column * (step + 10), top, pieces);
    });
}
