/*
 * Serves the listings and pictures of the artwork packs, and the placeholder picture of boards.
 * Searches go to Beside under a task name, while single pictures are drawn here: openPack finds
 * the pack, and its map of pictures the file. There is one route for each kind in artworkFolders,
 * so a new kind there gets its address without a change here. A pack or file that does not exist
 * reaches sendPublic as undefined.
 */
import { z } from 'zod';
import { type ArtworkKind, artworkFolders, placeholderPicture } from '#contract/artwork.ts';
import { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import { text } from '#contract/shapes.ts';
import { Beside } from '../../base/Beside.ts';
import { answer, anybody, formPath, type Manager } from '../../base/manager.ts';
import { once } from '../../base/packages.ts';
import { sendPublic } from '../../base/send-file.ts';
import { alreadyWritten } from '../../base/written.ts';
import { openPack } from '../../calculations.ts';
import { svg } from '../../stock/artwork/StockPicture.ts';

/** The libraries of shapes, icons and illustrations. They are open to all: a project file needs no account. */
export default {
  calls: {
    QZ_ImageManager: answer(QZ_ImageManager, {
      listArtwork: anybody(async (service, search) => alreadyWritten(await service.use(Beside).run('listArtwork', search))),
    }),
  },

  paths: {
    /** The shapes of a pack that fit these texts. */
    'POST /call/api/shapevectorsearch': formPath(
      { setid: text, terms: z.array(text).max(200) },
      anybody(async (service, { setid, terms }) => ({ matches: await service.use(Beside).run('matchShapes', { setid, terms }) })),
    ),
    [`GET /files/app/${placeholderPicture}`]: formPath(
      {},
      anybody(async (_service, { reply }) => sendPublic(reply, 'image/jpeg', await drawPlaceholder(''))),
    ),
    ...Object.fromEntries(
      Object.entries(artworkFolders).map(([kind, folder]) => [
        `GET /files/app/lattico/${folder}/:pack/:file`,
        formPath(
          { pack: text, file: text },
          anybody(async (_service, { pack, file, reply }) =>
            sendPublic(reply, 'image/svg+xml', await drawArtwork(kind as ArtworkKind, pack, file)),
          ),
        ),
      ]),
    ),
  },
} satisfies Manager;

/** Draws a picture of the artwork; undefined for one that no library has. */
export const drawArtwork = async (kind: ArtworkKind, pack: string, file: string): Promise<string | undefined> =>
  (await openPack(kind, pack))?.pictures.get(file)?.draw();

/**
 * The drawing takes nothing from its argument, so the one result serves every request.
 */
const drawPlaceholder = once(async () => {
  // Imported here and not at the top, so that sharp is only loaded when a placeholder is first
  // drawn.
  const { default: sharp } = await import('sharp');
  // The line starts at 270,370, rises to peaks at 365,250 and 475,290 and returns to the baseline
  // at 540,370.
  const hills = '<path d="M270 370l95-120l70 85l40-45l65 80z"/><circle cx="485" cy="235" r="24"/>';
  // The rect covers all 800 by 600 units because a JPEG has no transparency.
  return sharp(Buffer.from(svg(800, 600, `<rect width="800" height="600" fill="#eceef1"/><g fill="#b8bcc4">${hills}</g>`)))
    .jpeg({ quality: 92 })
    .toBuffer();
});
