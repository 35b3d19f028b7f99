/*
 * Declares the table of team templates and the routes that list, save, delete and serve them, each
 * for signed-in users only. The handlers settle who asks and for which team, then leave the work
 * to `TeamTemplates`. Files go through `find` as well, so previews and copied assets reach only
 * members of the team. Deleting a company takes its templates along, while deleting a user only
 * clears the creator.
 */
import { id, text } from '#contract/shapes.ts';
import { teamTemplatesPath } from '#contract/store.ts';
import { teamActions } from '#contract/team-templates.ts';
import { asJSON } from '../../base/as-json.ts';
import { formPath, type Manager, signedIn } from '../../base/manager.ts';
import { sendFile } from '../../base/send-file.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { TeamTemplates, teamTemplateFolder } from './TeamTemplates.ts';

/** The templates that teams save from their boards. The asking user is known by the proof of the request, not by its fields. */
export default {
  tables: {
    teamTemplates: `
      CREATE TABLE teamTemplates (
        id TEXT PRIMARY KEY,
        company TEXT NOT NULL REFERENCES companies (id) ON DELETE CASCADE,
        name TEXT NOT NULL,
        type TEXT NOT NULL,
        creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
        createDate INTEGER NOT NULL,
        data TEXT NOT NULL,
        assets TEXT NOT NULL
      )`,
  },

  paths: {
    [`POST ${teamTemplatesPath}list`]: formPath(
      teamActions.list,
      signedIn(({ service, user }, query) => ({ templates: service.use(TeamTemplates).list(user, query) })),
    ),

    [`POST ${teamTemplatesPath}save`]: formPath(
      teamActions.save,
      signedIn((caller, fields) =>
        asJSON(fields.reply, async () => {
          // Saving needs the role of an editor in the source project. A reviewer is refused here,
          // before anything is stored.
          const project = caller.project(fields.project, 'Editor');
          // The company comes from the project and the user's membership, not from the company
          // that the request claims.
          const company = caller.service.use(TeamMembers).teamAt(caller.user, project.company);
          return { id: await caller.service.use(TeamTemplates).add(caller, company, fields) };
        }),
      ),
    ),

    [`POST ${teamTemplatesPath}delete`]: formPath(
      teamActions.delete,
      signedIn(({ service, user }, { id, reply }) =>
        asJSON(reply, async () => {
          // Runs inside `asJSON`, so that a refusal reaches the client as an answer with an
          // `error`.
          service.use(TeamTemplates).remove(user, id);
          return { id };
        }),
      ),
    ),

    'GET /files/app/lattico/store/team/:id/*': formPath(
      { id, '*': text },
      signedIn(({ service, user }, { id, '*': path, reply }) =>
        sendFile(reply, service.use(TeamTemplates).find(user, id) && service.files.find(`${teamTemplateFolder(id)}/${path}`)),
      ),
    ),
  },
} satisfies Manager;
