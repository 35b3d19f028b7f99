import { z } from 'zod';
import { assistantCall } from '#contract/ai/assistant.ts';
import { componentRequest, modelsRequest, toolRequest } from '#contract/ai/requests.ts';
import { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import { text } from '#contract/shapes.ts';
import { Assistant } from '../../ai/assistant/Assistant.ts';
import { Autopilot } from '../../ai/assistant/Autopilot.ts';
import { Credits, creditTables } from '../../ai/Credits.ts';
import { findOfferedModels } from '../../ai/model/find-offered-models.ts';
import { ratingTables } from '../../ai/Ratings.ts';
import { Requests } from '../../ai/Requests.ts';
import { findWriter } from '../../ai/writers.ts';
import { answer, command, inProject, type Manager, signedIn } from '../../base/manager.ts';
import { extractWeb, fillMedia } from './agent-calls.ts';
import { keepWithoutBackground } from './backgrounds.ts';
import { drawing, readPictureForModel } from './pictures.ts';
import { answerComponentRequest, toolFor, writes } from './writing.ts';

/** What windows ask of the AI in the room of a project. */
export default {
  tables: { ...creditTables, ...ratingTables },
  calls: {
    QZ_DerezManager: answer(QZ_DerezManager, {
      findAIModel: signedIn(async ({ service }) =>
        process.env.QZ_AI === 'off' ? null : ((await service.use(Requests).model.list())[0] ?? ''),
      ),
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
      const { username } = socket.data.caller.user;
      rooms.answer(socket, { cmd: 'getaicredits', ...rooms.service.use(Credits).of(username), writes });
      return undefined;
    }),

    gencompdata: command('Editor', componentRequest, ({ service }, socket, { cmd, comptype, data }) => {
      void service.use(Requests).answer(socket, cmd, data, (asking) => answerComponentRequest(comptype, asking));
      return undefined;
    }),

    aitool: command('Reviewer', toolRequest, ({ service }, socket, { cmd, aitype, data }) => {
      const { caller, projectId } = socket.data;
      // The draft of a skill changes nothing in the project.
      if (findWriter(aitype) !== 'skill') caller.project(projectId, 'Editor');
      if (aitype === 'genbridgemedia') void fillMedia(socket, data);
      else void service.use(Requests).answer(socket, cmd, data, (asking) => toolFor(aitype)(asking));
      return undefined;
    }),

    getaimodels: command('Reviewer', modelsRequest, ({ service }, socket, { cmd, data: { reqid } }) => {
      const answer = async () => service.rooms.answer(socket, { cmd, reqid, data: await findOfferedModels(service.use(Requests).model) });
      void answer();
      return undefined;
    }),

    halvoro: command('Reviewer', assistantCall, ({ service }, socket, call) => {
      const assistant = service.use(Assistant);
      if (call.calltype === 'getresponse') void assistant.answer(socket, call.data.query, readPictureForModel);
      if (call.calltype === 'classifyintent') void assistant.classify(socket, call.data.reqid, call.data.text);
      if (call.calltype === 'notifycomplete') void assistant.notify(socket);
      if (call.calltype === 'autopilot') void service.use(Autopilot).take(socket, call.data);
      if (call.calltype === 'webextract') void extractWeb(socket, call.data);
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
