/*
 * Connects what windows ask of the AI with the services that do the work. Manager calls return
 * their result to the caller, while commands get a socket and, where a model has to work, start
 * that work without waiting and return undefined, so the result reaches the window later by the
 * socket. Requests for written content go through answerWindow, which hands an asking to the
 * writer chosen by component or tool type. Requests, Credits, Assistant and Autopilot are fetched
 * from the service at the time of use, so nothing is kept in this module between calls.
 */
import { z } from 'zod';
import { assistantCall } from '#contract/ai/assistant.ts';
import { componentRequest, documentRequest, modelsRequest, toolRequest } from '#contract/ai/requests.ts';
import { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import { text } from '#contract/shapes.ts';
import { Assistant } from '../../ai/assistant/Assistant.ts';
import { Autopilot } from '../../ai/assistant/Autopilot.ts';
import { memoryTables } from '../../ai/assistant/KeptMemory.ts';
import { Credits, creditTables } from '../../ai/Credits.ts';
import { findOfferedModels } from '../../ai/model/find-offered-models.ts';
import { shortageOf } from '../../ai/model/problems.ts';
import { Requests, type WindowAsking } from '../../ai/Requests.ts';
import { findWriter } from '../../ai/writers.ts';
import { answer, command, inProject, type Manager, signedIn } from '../../base/manager.ts';
import { ratingTables } from '../../store/Ratings.ts';
import { answerWindow } from './answer-window.ts';
import { keepWithoutBackground } from './backgrounds.ts';
import { drawing, readPictureForModel } from './pictures.ts';
import { answerTool, extractWeb, readSources, summarize, tellRefusal } from './service-calls.ts';
import { answerComponentRequest, toolFor, writeComponentFields, writes } from './writing.ts';

/** Declares a command whose refusal is told as its answer would be. */
const request: typeof command = (...declared) => ({ ...command(...declared), refuse: tellRefusal });

/** What windows ask of the AI in the room of a project. */
export default {
  tables: { ...creditTables, ...ratingTables, ...memoryTables },
  calls: {
    QZ_DerezManager: answer(QZ_DerezManager, {
      findAIModel: signedIn(async ({ service }) =>
        process.env.QZ_AI === 'off' ? null : ((await service.use(Requests).model.list())[0] ?? ''),
      ),
      findAIShortage: signedIn(async ({ service }) => {
        // The signal gives up after ten seconds, so a slow model service cannot hold the call open
        // without end.
        const holds = await service.use(Requests).model.limit({ signal: AbortSignal.timeout(10_000) });
        // Both a missing limit and a limit without a shortage end as an empty string, so the
        // caller has one value to test for "nothing to tell".
        return (holds && shortageOf(holds)) || '';
      }),
    }),
    QZ_ImageManager: answer(QZ_ImageManager, {
      removeBackgroundImage: inProject(
        'Editor',
        (caller, project, { imageId, newId }) => keepWithoutBackground(caller, project, imageId, newId),
        drawing,
      ),
    }),
  },
  commands: {
    getaicredits: command('Reviewer', z.object({}), (rooms, socket) => {
      // The name comes from the signed-in caller of the socket, not from the message, so a window
      // can ask for no credits but those of its own user.
      const { username } = socket.data.caller.user;
      rooms.answer(socket, { cmd: 'getaicredits', ...rooms.service.use(Credits).of(username), writes });
      return undefined;
    }),

    gencompdata: request('Editor', componentRequest, (_rooms, socket, { cmd, comptype, compid, data }) => {
      // Read once at the start, so that all progress of this request carries the session it was
      // asked in.
      const { sessionID } = socket.data;
      // Progress is told to the asking socket alone, and just when the message named a component,
      // since the window could not place it otherwise. The phase is spread last, so its fields win
      // over those before it.
      const tellProgress: WindowAsking['tellProgress'] = (letters, phase) =>
        void (compid && socket.emit('comp-gen-progress', { sessionID, compid, letters, ...phase }));
      // The progress function is added to the asking here because other commands pass the asking
      // on as it comes.
      void answerWindow(socket, { cmd, compid }, data, (asking) => answerComponentRequest(comptype, { ...asking, tellProgress }));
      return undefined;
    }),

    aitool: request('Reviewer', toolRequest, (_rooms, socket, { cmd, aitype, data }) => {
      // The command admits a Reviewer, so the stricter right has to be asked for below, once the
      // type of tool is known.
      const { caller, projectId } = socket.data;
      // The draft of a skill changes nothing in the project.
      if (findWriter(aitype) !== 'skill') caller.project(projectId, 'Editor');
      // A truthy result means that answerTool has taken the request, and then no writer may run,
      // or the window would be answered twice. Missing reqid and prompt become empty strings for
      // it, while the writer path gets the data as it came.
      if (!answerTool(socket, aitype, { ...data, reqid: data.reqid ?? '', prompt: data.prompt ?? '' }))
        void answerWindow(socket, { cmd, aitype }, data, (asking) => toolFor(aitype)(asking));
      return undefined;
    }),

    /** Answers windows of other versions: ours ask for a document as a tool. */
    gendoctext: request('Editor', documentRequest, (_rooms, socket, { cmd, compid, data: { aitext, usepromptimages } }) => {
      // The prompt comes either as a bare string or inside an object. Pictures are drawn for a
      // strict true alone, so a missing or odd value means none.
      const data = { prompt: typeof aitext === 'string' ? aitext : aitext.prompt, enableImages: usepromptimages === true };
      void answerWindow(socket, { cmd, compid }, data, async (asking) => ({ data: await writeComponentFields('QZ_Document_ID', asking) }));
      return undefined;
    }),

    /** The AI tells the time as it is where the user sits. */
    presencetz: command('Reviewer', z.object({ timeZone: text }), (_rooms, { handshake }, { timeZone }) => {
      // The zone is kept in the handshake of this connection, so it is gone when the socket
      // closes, and a later message replaces it.
      Object.assign(handshake.auth, { timeZone });
      return undefined;
    }),

    getaimodels: command('Reviewer', modelsRequest, ({ service }, socket, { cmd, data: { reqid } }) => {
      // The list takes time to find, so it is fetched in an inner async function while the command
      // itself returns at once. Inside this command the name answer hides the imported function.
      const answer = async () => service.rooms.answer(socket, { cmd, reqid, data: await findOfferedModels(service.use(Requests).model) });
      void answer();
      return undefined;
    }),

    halvoro: request('Reviewer', assistantCall, ({ service }, socket, call) => {
      // The types of call differ from each other, so at most one of the lines below runs, and each
      // comparison also narrows the type of call.data. Lines with void start work that goes on
      // after the command has returned.
      const assistant = service.use(Assistant);
      if (call.calltype === 'getresponse') void assistant.answer(socket, call.data.query, readPictureForModel);
      if (call.calltype === 'classifyintent') void assistant.classify(socket, call.data.reqid, call.data.text);
      if (call.calltype === 'notifycomplete') void assistant.notify(socket);
      if (call.calltype === 'autopilot') void service.use(Autopilot).take(socket, call.data);
      if (call.calltype === 'webextract') void extractWeb(socket, call.data);
      if (call.calltype === 'connectorproxy') void readSources(socket, call.data);
      if (call.calltype === 'summarizecontent') void summarize(socket, call.data);
      if (call.calltype === 'cancelrequest') assistant.cancel(socket);
      if (call.calltype === 'resetmemory') assistant.forget(socket.data.caller.user.username, call.data.sessionid);
      return undefined;
    }),

    cancelai: command(
      'Reviewer',
      z.object({ reqid: text }),
      ({ service }, socket, { reqid }) => void service.use(Requests).cancel(socket, reqid),
    ),
  },
} satisfies Manager;
