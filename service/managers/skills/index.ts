/*
 * Declares the table that holds skills and ties the client's calls about them to Skills, where the
 * rules on who may see or change what are kept. Handlers here take the signed-in user from the
 * call and pass it on, so that Skills can check each row against it. The paths at the end answer
 * the icon files under the addresses that Skills.describe puts together.
 */
import { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { id } from '#contract/shapes.ts';
import { skillIconFolders } from '#contract/skills.ts';
import { answer, anybody, formPath, type Manager, signedIn } from '../../base/manager.ts';
import { sendFile } from '../../base/send-file.ts';
import { isStaff } from '../packs/Store.ts';
import { outputTypes } from './output-types.ts';
import { Skills } from './Skills.ts';

/** Instructions for the AI that people keep, share with their team, and offer to everybody. */
export default {
  tables: {
    skills: `
      CREATE TABLE skills (
        id TEXT PRIMARY KEY,
        name TEXT NOT NULL,
        description TEXT NOT NULL,
        category TEXT NOT NULL,
        outputType TEXT NOT NULL,
        config TEXT NOT NULL,
        titleIcon TEXT NOT NULL,
        tags TEXT NOT NULL,
        creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
        company TEXT REFERENCES companies (id) ON DELETE CASCADE,
        approved INTEGER NOT NULL,
        isOffered INTEGER NOT NULL,
        downloads INTEGER NOT NULL,
        createDate INTEGER NOT NULL
      )`,
  },

  calls: {
    QZ_WireframeStoreManager: answer(QZ_WireframeStoreManager, {
      getSkillOutputTypes: signedIn(() => outputTypes()),
      isRecipeAdmin: signedIn(({ user }) => isStaff(user)),

      listAIPromptBoxTemplates: signedIn(({ service, user }, { listing, start, count }) =>
        service.use(Skills).list(user, listing, start, count),
      ),

      getAIPromptBoxTemplateByID: signedIn(({ service, user }, { id }) => {
        // Both steps are needed: find checks whether the user may see the row, while describe only
        // blanks the submitter and the team for people outside.
        const skills = service.use(Skills);
        // An id that does not exist and one that is hidden from this user give the same undefined.
        const row = skills.find(user, id);
        // Unlike the list, this answer carries the whole configJson.
        return row ? skills.describe(user, row) : null;
      }),

      countSkillUse: signedIn(({ service, user }, { id }) => service.use(Skills).countUse(user, id)),
      saveAIPromptBoxTemplate: signedIn((caller, { skill, project }) => caller.service.use(Skills).save(caller, skill, project?.id)),
      deleteAIPromptBoxTemplate: signedIn(({ service, user }, { id }) => service.use(Skills).remove(user, id)),
    }),
  },

  paths: Object.fromEntries(
    Object.values(skillIconFolders).map((folder) => [
      `GET /files/${folder}/:id`,
      formPath(
        { id },
        // A prompt box shows its icon to the visitors of its board too.
        anybody((service, { id, reply }) => sendFile(reply, service.files.find(`${folder}/${id}`))),
      ),
    ]),
  ),
} satisfies Manager;
