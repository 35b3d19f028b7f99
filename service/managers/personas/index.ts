/*
 * Turns each kind of call from a board into a call on the one Personas object. History, the reset
 * and the local memory are answered or told directly, while a chat only starts a turn whose answer
 * comes later as an event. Which memory is meant follows from the persona, the caller and whether
 * it is shared.
 */
import { randomUUID } from 'node:crypto';
import { personaCall } from '#contract/ai/persona.ts';
import { command, type Manager } from '../../base/manager.ts';
import { personaTables } from './PersonaMemory.ts';
import { Personas } from './Personas.ts';

/** What a board says to its personas. A viewer reads what everybody may read. A copy of the project remembers nothing. */
export default {
  tables: personaTables,
  commands: {
    aiconceptbuilder: command('Reviewer', personaCall, (rooms, socket, call) => {
      const { cmd, data } = call;
      const personas = rooms.service.use(Personas);
      const { caller, projectId } = socket.data;
      // The command lets a Reviewer in, but only to read history. This has to stand before the
      // branches, as they change the memory or ask the model.
      if (call.calltype !== 'history') caller.project(projectId, 'Editor');
      if (call.calltype === 'chat') {
        // A window that sends its own ids can send a question again without it being asked twice;
        // ids made here are new each time.
        const { reqid = randomUUID(), sessionid = '', ids = [randomUUID(), randomUUID()], ...turn } = call.data;
        personas.chat(socket, { ...turn, reqid, sessionid, ids });
      }
      if (call.calltype === 'cancelrequest') personas.cancel(socket, data.cid);
      if (call.calltype === 'history') {
        const { cid, sharedMemory, before } = call.data;
        rooms.answer(socket, { cmd, cid, sharedMemory, before, ...personas.memoryOf(socket, cid, sharedMemory).page(before) });
      }
      if (call.calltype === 'resetmemory') personas.forget(socket, personas.memoryOf(socket, data.cid, call.data.sharedMemory));
      if (call.calltype === 'placed') {
        const { cid, sharedMemory, id, content, placed } = call.data;
        personas.report(socket, personas.memoryOf(socket, cid, sharedMemory), id, { content, placed });
      }
      if (call.calltype === 'formatlocal') {
        const { reqid, cid, sharedMemory, ...said } = call.data;
        personas.keep(socket, personas.memoryOf(socket, cid, sharedMemory), said);
        rooms.answer(socket, { cmd, reqid });
      }
      if (call.calltype === 'localmemory') {
        const { reqid, cid, sharedMemory, memoryEnabled, recentPlacements } = call.data;
        const memory = personas.memoryOf(socket, cid, sharedMemory);
        // Null becomes undefined, because only undefined gets the empty default in madeBy.
        const given = { memoryEnabled, recentPlacements: recentPlacements ?? undefined };
        rooms.answer(socket, { cmd, reqid, memory: personas.describe(memory, given) });
      }
      return undefined;
    }),
  },
} satisfies Manager;
