/*
 * Connects PersonaLibrary to its callers and defines its table. Signed-in users list personas
 * through a manager call, which sends the starter questions as JSON text. Within a project, one
 * socket command covers listing, taking, saving, deleting and drawing icons, and asks for the
 * Editor role even to list. Its calltype picks the branch, and each branch replies through tell.
 */
import { QZ_ConceptBuilderManager } from '#contract/managers/QZ_ConceptBuilderManager.ts';
import { type LibraryAnswer, libraryCall } from '#contract/rooms/persona-library.ts';
import { Requests, type WindowAsking } from '../../ai/Requests.ts';
import { answer, command, type Manager, signedIn } from '../../base/manager.ts';
import { PersonaLibrary } from './PersonaLibrary.ts';

/** The library from which boards and the dashboard take their personas. */
export default {
  tables: {
    personaLibrary: `
      CREATE TABLE personas (
        id TEXT PRIMARY KEY,
        name TEXT NOT NULL,
        description TEXT NOT NULL,
        category TEXT NOT NULL,
        builderRole TEXT NOT NULL,
        systemPrompt TEXT NOT NULL,
        iconUrl TEXT NOT NULL,
        iconStyleGuide TEXT NOT NULL,
        starterQuestions TEXT NOT NULL,
        matchKeywords TEXT NOT NULL,
        usageCount INTEGER NOT NULL,
        creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
        company TEXT REFERENCES companies (id) ON DELETE CASCADE
      )`,
  },

  calls: {
    QZ_ConceptBuilderManager: answer(QZ_ConceptBuilderManager, {
      listConceptBuilders: signedIn(({ service, user }, asked) =>
        service
          .use(PersonaLibrary)
          .list(user, asked)
          .map(({ starterQuestions, ...row }) => ({ ...row, starterQuestionsJson: JSON.stringify(starterQuestions) })),
      ),
    }),
  },

  commands: {
    conceptbuilderlibrary: command('Editor', libraryCall, (rooms, socket, { calltype, data }) => {
      const { caller, projectId } = socket.data;
      const library = rooms.service.use(PersonaLibrary);
      // Repeats the calltype and reqid of the request, by which a window can match the answer to
      // what it asked.
      const tell = (found: Partial<LibraryAnswer>) =>
        rooms.confirm<LibraryAnswer>(socket, { cmd: 'conceptbuilderlibrary', calltype, reqid: data.reqid, ...found });
      if (calltype === 'list') {
        // The library knows the tab as its shelf. The matchFetch value is not part of the search
        // and goes back as it came.
        const { tab: shelf, matchFetch, ...asked } = data;
        tell({ matchFetch, conceptBuilders: library.list(caller.user, { shelf, ...asked }) });
      }
      // Getting a persona counts as a use and raises its usageCount; listing does not.
      if (calltype === 'get') tell({ conceptBuilder: library.take(caller.user, data.conceptBuilderId) });
      if (calltype === 'save') tell({ conceptBuilder: library.save(caller, projectId, data.conceptBuilderId, data.conceptBuilder) });
      if (calltype === 'delete') {
        // A refusal throws here, so the empty confirmation is sent only after a real delete.
        library.remove(caller.user, data.conceptBuilderId);
        tell({});
      }
      if (calltype === 'generateIcon') {
        const asked = { reqid: data.reqid ?? '', prompt: data.styleGuide };
        const draw = async ({ signal }: WindowAsking) => ({ iconUrl: await library.drawIcon(caller, data.styleGuide, signal) });
        // Not awaited: the command returns while the icon is still being drawn, and the answer
        // follows when the run ends. The signal given to draw lets it be stopped on the way.
        void rooms.service.use(Requests).run(socket, asked, draw).then(tell);
      }
      return undefined;
    }),
  },
} satisfies Manager;
