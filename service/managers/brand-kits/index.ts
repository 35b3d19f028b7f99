/*
 * Declares the table for brand kits and the paths that reach them. A call passes through formPath
 * with the shape of its fields, then through signedIn, which hands on the caller, and ends in the
 * BrandKits of that caller's service. The reading of a site is the exception: its module is loaded
 * when such a request comes. A logo is looked up among the files only after its kit was found for
 * the asking user, so an unknown kit and one of another team end alike.
 */
import { brandActions } from '#contract/brand-kit-calls.ts';
import { brandKitsPath } from '#contract/brand-kits.ts';
import { id } from '#contract/shapes.ts';
import { asJSON } from '../../base/as-json.ts';
import { formPath, type Manager, signedIn } from '../../base/manager.ts';
import { sendFile } from '../../base/send-file.ts';
import { BrandKits, logoPath } from './BrandKits.ts';

/** The brands that teams keep for what the AI makes. The asking user is known by the proof of the request, not by its fields. */
export default {
  tables: {
    brandKits: `
      CREATE TABLE brandKits (
        id TEXT PRIMARY KEY,
        company TEXT NOT NULL REFERENCES companies (id) ON DELETE CASCADE,
        name TEXT NOT NULL,
        headingFont TEXT NOT NULL,
        bodyFont TEXT NOT NULL,
        notes TEXT NOT NULL,
        colors TEXT NOT NULL,
        logos TEXT NOT NULL
      )`,
  },

  paths: {
    [`POST ${brandKitsPath}list`]: formPath(
      brandActions.list,
      signedIn((caller, { projectid }) => caller.service.use(BrandKits).list(caller, projectid)),
    ),

    [`POST ${brandKitsPath}place`]: formPath(
      brandActions.place,
      signedIn((caller, fields) => asJSON(fields.reply, () => caller.service.use(BrandKits).place(caller, fields))),
    ),

    [`POST ${brandKitsPath}fromsite`]: formPath(
      brandActions.fromsite,
      signedIn((caller, { url, reply }) => asJSON(reply, async () => (await import('./read-site-brand.ts')).readSiteBrand(caller, url))),
    ),

    [`POST ${brandKitsPath}save`]: formPath(
      brandActions.save,
      signedIn((caller, fields) => asJSON(fields.reply, async () => ({ kit: await caller.service.use(BrandKits).save(caller, fields) }))),
    ),

    [`POST ${brandKitsPath}delete`]: formPath(
      brandActions.delete,
      signedIn((caller, { id, reply }) =>
        asJSON(reply, async () => {
          // Whatever this throws rejects the surrounding async function, so the id is answered
          // only after the removal has returned.
          caller.service.use(BrandKits).remove(caller, id);
          return { id };
        }),
      ),
    ),

    'GET /files/brandkits/:kit/:logo': formPath(
      { kit: id, logo: id },
      signedIn(({ service, user }, { kit, logo, reply }) =>
        sendFile(reply, service.use(BrandKits).find(user, kit) && service.files.find(logoPath(kit, logo))),
      ),
    ),
  },
} satisfies Manager;
