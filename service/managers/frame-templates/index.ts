/*
 * Declares the tables and addresses of the frame templates and passes the work on to
 * FrameTemplates. Reading is open to signed-in users, while the staff address sends all its
 * actions through curate, which checks the user and then the fields. Templates come from two
 * sources, the starting ones that ship with the code and the versions kept in the database, and
 * the file address decides which of them answers. The form of the staff address accepts the fields
 * of all actions loosely, so the strict check happens later, with the schema of the one action
 * asked for.
 */
import { z } from 'zod';
import {
  categoriesQuery,
  frameTemplateFolder,
  frameTemplatesPath,
  type StaffAction,
  staffActions,
  templateFrames,
  templateQuery,
} from '#contract/frame-templates.ts';
import { id, projectId, text } from '#contract/shapes.ts';
import { asJSON } from '../../base/as-json.ts';
import type { Caller } from '../../base/Caller.ts';
import { formPath, inProject, type Manager, signedIn } from '../../base/manager.ts';
import { sendFile, sendPublic } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import { isStaff } from '../packs/Store.ts';
import { readFrameTemplatePicture, startingFrameTemplates } from './content/index.ts';
import { FrameTemplates } from './FrameTemplates.ts';

/** The fields of all actions together; each action has its own schema for them. */
const anyFields = Object.fromEntries(
  Object.values(staffActions).flatMap(({ shape }) => Object.keys(shape).map((name) => [name, z.unknown().optional()])),
);

/** What designs, wireframes and videos may start from. */
export default {
  tables: {
    frameTemplates: `
      CREATE TABLE frameCategories (frame TEXT NOT NULL, id TEXT NOT NULL, name TEXT NOT NULL, PRIMARY KEY (frame, id));
      CREATE TABLE frameTemplates (
        frame TEXT NOT NULL,
        slug TEXT NOT NULL,
        name TEXT NOT NULL,
        category TEXT NOT NULL,
        groupName TEXT NOT NULL,
        tags TEXT NOT NULL,
        status TEXT NOT NULL,
        v INTEGER NOT NULL,
        w REAL NOT NULL,
        h REAL NOT NULL,
        PRIMARY KEY (frame, slug)
      );
      CREATE TABLE frameTemplateVersions (
        frame TEXT NOT NULL,
        slug TEXT NOT NULL,
        v INTEGER NOT NULL,
        page TEXT NOT NULL,
        assets TEXT NOT NULL,
        PRIMARY KEY (frame, slug, v)
      )`,
  },

  paths: {
    [`GET ${frameTemplatesPath}/categories`]: formPath(
      categoriesQuery,
      signedIn(({ service, user }, { frame, w, h }) => service.use(FrameTemplates).categories(user, frame, w, h)),
    ),

    [`GET ${frameTemplatesPath}`]: formPath(
      templateQuery,
      signedIn(({ service, user }, query) => service.use(FrameTemplates).list(user, query)),
    ),

    /** The proof of the request tells who asks, not its fields. */
    [`POST ${frameTemplatesPath}/staff`]: formPath(
      { action: z.enum(Object.keys(staffActions) as [StaffAction]), ...anyFields },
      signedIn((caller, { action, request: _request, reply, ...fields }) => asJSON(reply, () => curate(caller, action, fields))),
    ),

    /** A project gets the pictures of a template that one of its frames takes. */
    [`POST ${frameTemplatesPath}/pictures`]: formPath(
      { project: projectId, frame: z.enum(templateFrames), slug: id, v: z.coerce.number().int() },
      inProject('Editor', (caller, project, { frame, slug, v }) =>
        caller.service.use(FrameTemplates).give(caller, frame, slug, v, project.id),
      ),
    ),

    /** The category in an address may be one that it had before. */
    'GET /files/app/lattico/:frame/templates/:category/:slug/:version/:file': formPath(
      { frame: z.enum(templateFrames), slug: id, version: text.regex(/^v\d+$/).meta({ examples: ['v1'] }), file: text },
      signedIn(async ({ service, user }, { frame, slug, version, file, reply }) => {
        // The lookup gets the user, so a template that this user may not see ends in the same 404
        // as one that does not exist. It comes first and so covers pictures and old versions too.
        const row = service.use(FrameTemplates).find(user, frame, slug);
        if (!row) throw new Refusal('There is no such template.', 404);
        // A starting template can answer for v1 alone. Later versions under the same slug come
        // from the files and the database like any others.
        const starting = version === 'v1' ? startingFrameTemplates.find((each) => each.frame === frame && each.slug === slug) : undefined;
        if (starting && file === 'thumb.webp') return sendPublic(reply, 'image/webp', await readFrameTemplatePicture(slug));
        // The category is not part of this path, so files stay where they are when a template
        // moves. template.json is never looked up as a file; the lines below answer it from the
        // code or the database.
        if (file !== 'template.json') return sendFile(reply, service.files.find(`${frameTemplateFolder(frame)}${slug}/${version}/${file}`));
        if (starting) return { page: starting.page };
        const sql = 'SELECT page FROM frameTemplateVersions WHERE frame = ? AND slug = ? AND v = ?';
        // The address pattern allows v and digits only, so cutting off the first letter leaves a
        // number: v2 gives 2.
        const kept = service.database.get<{ page: string }>(sql, frame, slug, Number(version.slice(1)));
        if (!kept) throw new Refusal('There is no such version.', 404);
        // The page is stored as JSON text. It is parsed and wrapped so that a kept version has the
        // same form as a starting one.
        return { page: JSON.parse(kept.page) };
      }),
    ),
  },
} satisfies Manager;

/** What those who look after the templates do. */
async function curate(caller: Caller, action: StaffAction, body: unknown): Promise<object> {
  // Stands before everything else, so the actions that merely read, such as get and categories,
  // are for staff as well.
  if (!isStaff(caller.user)) throw new Refusal('Only the staff of the store may do this.', 403);
  const templates = caller.service.use(FrameTemplates);
  // Checks the body against the schema of one action and returns the typed fields. The cast is
  // there because TypeScript does not connect the parsed result with the generic name. A failed
  // check gives one general message and does not say which field was wrong.
  const read = <Action extends StaffAction>(name: Action) => {
    const { data, error } = staffActions[name].safeParse(body);
    if (error) throw new Refusal('The template cannot be saved like this.');
    return data as z.output<(typeof staffActions)[Action]>;
  };
  if (action === 'categories') return { categories: templates.curated(read(action).frame) };
  // Submitting is the one action awaited here, and the slug in the answer is the one that submit
  // chose. Edit, in contrast, sends back the slug it was given.
  if (action === 'submit') return { slug: await templates.submit(caller, read(action)) };
  if (action === 'get') {
    const { frame, slug } = read(action);
    return { template: templates.read(frame, slug) };
  }
  if (action === 'edit') {
    const given = read(action);
    templates.edit(given);
    return { slug: given.slug };
  }
  // The other actions have returned by now, so what remains is the change of status. A further
  // action needs a branch of its own above this line, or it would end up here.
  const given = read(action);
  templates.setStatus(given);
  return { status: given.status };
}
