/*
 * Starts an HTTP server that answers batched remote calls from memory, with a socket server on the
 * same port that hands messages round one room. The returned project, pages, pictures, images and
 * messages are the live objects that the calls read and change, so a test can both inspect them
 * and alter what the next call gets.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { Server } from 'socket.io';
import { decodeValue, encodeValue } from '#contract/remote-call.ts';

type Stored = { eid: string; data: string; updateDate?: Date };

/** The least that a service can be: it keeps the texts that it is given and passes messages on. It answers no message and tells of nobody. */
export async function startRelay(data: string, firstPage: string) {
  const project = { id: 'project', company: 'company', title: 'Together', permissionType: 'Owner', collaborators: [], data };
  // Only the first page has a stored text. Asking for another one gives null until somebody saves
  // it.
  const pages = new Map<string, Stored>([['first', { eid: 'first', data: firstPage, updateDate: new Date() }]]);
  const pictures: string[] = [];
  const images: { id: string; name: string }[] = [];
  const calls: Record<string, (...values: never[]) => unknown> = {
    getProjectInfoData: (_company, id) => id === project.id && project,
    saveNew: (_user, { data }: Stored) => void Object.assign(project, { data }),
    getPageData: (_user, _id, _company, eid) => pages.get(eid),
    // The relay sets its own date over any that was sent, and answers with that date alone.
    savePage: (_user, page: Stored) => pages.set(page.eid, { ...page, updateDate: new Date() }).get(page.eid)?.updateDate,
    createPageScreenshotChrome: (_id, _company, eid) => void pictures.push(eid),
    getOrphanedPages: () => [],
    list: () => images,
    listPacks: () => [],
    listComponents: () => [],
  };
  const http = createServer(async (request, response) => {
    const form = new URLSearchParams(await text(request));
    // One request may carry several calls, whose fields begin with c0-, c1- and so on. Parameters
    // are taken in the order of the form. The hyphen in the prefix keeps c1 from catching those of
    // c10. An unknown method, or one that returns nothing, is answered with null.
    const replies = Array.from({ length: Number(form.get('callCount')) }, (_, id) => {
      const values = [...form].flatMap(([name, value]) => (name.startsWith(`c${id}-param`) ? [decodeValue(value) as never] : []));
      return { id: String(id), result: calls[form.get(`c${id}-methodName`) ?? '']?.(...values) ?? null };
    });
    // Browsers refuse a wildcard origin when credentials are sent, so the caller's origin and the
    // headers it asks for are echoed. A preflight has no body, hence no calls, and gets the same
    // headers.
    const { origin = '', 'access-control-request-headers': asked = '' } = request.headers;
    const allowed = {
      'Access-Control-Allow-Origin': origin,
      'Access-Control-Allow-Headers': asked,
      'Access-Control-Allow-Credentials': 'true',
    };
    response.writeHead(200, allowed).end(encodeValue(replies));
  });

  const messages: Record<string, unknown>[] = [];
  const sockets = new Server(http);
  // A socket is heard only after adduser, whose name goes out with each of its messages. push
  // returns the new length, which is never 0, so the message is always passed on, to everyone in
  // the room but its sender.
  sockets.on('connection', (socket) =>
    socket.on('adduser', (name) => {
      void socket.join('room');
      socket.on('sendmsg', (message) => messages.push(message) && socket.to('room').emit('updatemsg', name, message));
    }),
  );
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve));
  const url = `http://localhost:${(http.address() as AddressInfo).port}/`;
  const joined = () => sockets.of('/').adapter.rooms.get('room')?.size ?? 0;
  const close = async () => {
    // A browser keeps one in hand that it has not used yet.
    http.closeAllConnections();
    // Closing the socket server also closes the HTTP server that it was given.
    await sockets.close();
  };
  return { url, project, pages, pictures, images, messages, joined, close };
}
