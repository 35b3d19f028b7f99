/*
 * Connects the library to the outside: two routes serve covers and published versions to anybody
 * who has the address, and one room command lets editors list, publish and change entries. Quick
 * calls are answered at once, while those that wait go through `answer`, or through `ask` if they
 * need the AI. Answers carry the `reqid` of the question, by which a window tells them apart.
 */
import { z } from 'zod';
import { type ArtifactLibraryAnswer, artifactLibraryCall } from '#contract/rooms/artifact-library.ts';
import { id, text } from '#contract/shapes.ts';
import { Requests, type WindowAsking } from '../../ai/Requests.ts';
import { libraryRoute } from '../../base/embed-hosts.ts';
import { anybody, command, formPath, type Manager } from '../../base/manager.ts';
import { Refusal, sentenceOf } from '../../Refusal.ts';
import { sendArtifactPage } from '../artifacts/send-artifact-page.ts';
import { ArtifactLibrary, coverFolder, libraryTables } from './ArtifactLibrary.ts';

/** The applications that people have published. */
export default {
  tables: libraryTables,

  paths: {
    [`GET /files/${coverFolder}/:id/:name` as const]: formPath(
      { id, name: z.enum(['small', 'large']) },
      anybody((service, { id: cover, name, reply }) => {
        const picture = service.files.find(`${coverFolder}/${cover}/${name}`);
        if (!picture) throw new Refusal('There is no such picture.', 404);
        // May be kept for a year: a new cover gets a new folder, so the picture at an address does
        // not change.
        reply.headers({ 'Cache-Control': 'public, max-age=31536000, immutable', 'Content-Length': picture.size });
        return reply.type(picture.type).send(picture.read());
      }),
    ),
    [`GET ${libraryRoute}` as const]: formPath(
      { id, version: z.coerce.number().int().nonnegative(), file: z.string().regex(/^[\w.-]{1,80}$/), t: text.default('') },
      anybody(async (service, { id: libId, version, file, t: token, reply }) => {
        const found = service.use(ArtifactLibrary).published(libId, version, token);
        // A wrong token and a missing version get the same answer.
        if (!found) throw new Refusal('This artifact is not in the library any more.', 404);
        // The data is sent from here, with an empty object where the version has none; other files
        // are left to `sendArtifactPage`.
        if (file === 'data.json')
          return reply
            .header('Cache-Control', 'no-store')
            .type('application/json')
            .send(found.data || '{}');
        return sendArtifactPage(service, reply, { site: `library ${libId}`, file }, { ...found, uses3d: Boolean(found.uses3d) });
      }),
    ),
  },

  commands: {
    artifactlibrary: command('Editor', artifactLibraryCall, (rooms, socket, { calltype, data }) => {
      const { caller, projectId } = socket.data;
      const { user } = caller;
      const { reqid } = data;
      const library = rooms.service.use(ArtifactLibrary);
      // Answers this window alone; the rest of the room hears nothing.
      const tell = (found: Partial<ArtifactLibraryAnswer>) =>
        rooms.confirm<ArtifactLibraryAnswer>(socket, { cmd: 'artifactlibrary', calltype, reqid, ...found });
      // Not awaited, so the command itself ends at once and the result follows as a message.
      // Errors have to be caught here, since nobody else holds the promise.
      const answer = (work: Promise<Partial<ArtifactLibraryAnswer>>) =>
        void work.then(tell, (error: Error) => {
          // A refusal is an ordinary answer to the user; anything else is also reported with its
          // stack.
          if (!(error instanceof Refusal)) rooms.service.report(`The artifact library failed: ${error.stack}`);
          tell({ error: sentenceOf(error) });
        });
      /** Costs an answer of the AI. */
      const ask = (words: string, work: (signal: AbortSignal) => Promise<Partial<ArtifactLibraryAnswer>>) =>
        answer(rooms.service.use(Requests).run(socket, { reqid: reqid ?? '', prompt: words }, ({ signal }: WindowAsking) => work(signal)));
      // The calls that do not wait may throw a refusal, which then leaves the handler itself
      // instead of passing through `tell`.
      if (calltype === 'list') tell({ reqSeq: data.reqSeq, artifacts: library.list(user, data), categories: library.categories(user) });
      else if (calltype === 'get') tell({ artifact: library.get(user, data.artifactId) });
      else if (calltype === 'incrementInstall') library.countInstall(user, data.artifactId);
      else if (calltype === 'save') tell({ artifact: library.save(user, data.artifactId, data.details) });
      else if (calltype === 'delete') {
        library.remove(user, data.artifactId);
        // Nothing is left to show, so the bare answer says that it is done.
        tell({});
      } else if (calltype === 'publish')
        answer(library.publish(caller, projectId, data.artifactId, data.details, data, data.shot).then((artifact) => ({ artifact })));
      else if (calltype === 'gensplash')
        ask(data.look, async (signal) => ({
          artifact: await library.drawCover(caller, data.artifactId, data.look, data.sourceImage, signal),
        }));
      else if (calltype === 'genmeta') ask(data.name, (signal) => library.describeWithAI(caller, data, signal));
      return undefined;
    }),
  },
} satisfies Manager;
