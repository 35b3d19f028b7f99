/*
 * Serves the library of stamps over GET: its catalogue, the stamps, their thumbs and the
 * templates, to anybody. A route puts its folder before the requested name and uses the result as
 * a key for readStampFile, which makes the content from code at that moment and reads no disk. For
 * a key that the library lacks, undefined goes to sendPublic.
 */
import { cataloguePath, stampFolder } from '#contract/powerups/floor-plan/library.ts';
import { text } from '#contract/shapes.ts';
import { anybody, formPath, type Manager } from '../../base/manager.ts';
import { sendPublic } from '../../base/send-file.ts';
import { readStampFile } from './library.ts';

/**
 * What follows this prefix has to match the library's keys, such as stamps/sofa-2.svg, so a folder
 * renamed here must be renamed there too.
 */
const root = `/files/app/lattico/${stampFolder}`;

/** What floor plans are furnished with. It is open to all, as all artwork is. */
export default {
  paths: {
    [`GET ${root}/${cataloguePath}` as const]: formPath(
      {},
      anybody((_service, { reply }) => sendPublic(reply, 'application/json', readStampFile(cataloguePath))),
    ),
    [`GET ${root}/stamps/:file` as const]: formPath(
      { file: text },
      anybody((_service, { file, reply }) => sendPublic(reply, 'image/svg+xml', readStampFile(`stamps/${file}`))),
    ),
    [`GET ${root}/thumbs/:file` as const]: formPath(
      { file: text },
      anybody((_service, { file, reply }) => sendPublic(reply, 'image/svg+xml', readStampFile(`thumbs/${file}`))),
    ),
    [`GET ${root}/templates/:file` as const]: formPath(
      { file: text },
      anybody((_service, { file, reply }) => sendPublic(reply, 'application/json', readStampFile(`templates/${file}`))),
    ),
  },
} satisfies Manager;
