/*
 * Runs a service against a scripted model and follows code files from creation to finished page,
 * as two users of one project see them. The first two tests set `script` to decide what the model
 * answers, ask for a file over a socket, and then wait for the reply by its id, since the command
 * itself does not wait for the writing. What one user does has to appear in the other's list after
 * a refresh. The last test leaves the model out and checks that two lists agree after random edits
 * and lost calls.
 */
import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { moveEntry } from '#contract/code-tree.ts';
import type { QZ_BuildFileModeManager } from '#contract/managers/QZ_BuildFileModeManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { type ClientEvents, joinString, type ServerEvents } from '#contract/rooms/room.ts';
import { CodeFileList } from '#editor/features/code/CodeFileList.ts';
import { type Scripted, startTestModel, type TestRequest } from '../../ai/model/startTestModel.ts';
import { startTestService } from '../../startTestService.ts';

let script: (request: TestRequest) => Scripted = () => 'nothing';
/**
 * The arrow looks `script` up at each request, so a test can assign a new one while the model
 * keeps running. Passing `script` itself would fix the first one for good.
 */
const model = await startTestModel((request) => script(request));
Object.assign(process.env, { QZ_AI: model.url });
const service = await startTestService();
afterAll(() => service.close());
afterAll(() => model.close());
const [ada, grace] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com')];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const manager = service.manager<QZ_BuildFileModeManager>('QZ_BuildFileModeManager');

async function openProject(role: 'Editor' | 'Reviewer') {
  const id = crypto.randomUUID();
  await projects.create(ada, { id, title: 'Shop', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.addCollaborator(ada, id, grace.username, role);
  const project = { id, company: ada.company };
  const listOf = (user: UserRecord, calls = manager) => new CodeFileList(calls, { user, project });
  return { id, project, listOf };
}

const newFile = (name: string, more = {}) => ({
  id: crypto.randomUUID(),
  name,
  importtype: 'partpage' as const,
  pageid: null,
  metadata: JSON.stringify({ convertType: 'ct_bootstrap', outline: 'Page 10x10\n  Button 0,0 9x9 "Buy"', ...more }),
});

async function join(user: UserRecord, project: string) {
  const auth = { username: user.username, password: user.password };
  const socket: Socket<ServerEvents, ClientEvents> = io(service.url, { auth, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  const heard: Record<string, unknown>[] = [];
  // Listens before joining, so that nothing sent to the room right after `adduser` is missed.
  socket.on('updatemsg', (_name, message) => heard.push({ ...message }));
  await socket.emitWithAck('adduser', joinString(crypto.randomUUID(), user.username, project));
  // The file's id doubles as the request id, which lets `answerTo` find the reply by it. The
  // `codepart` messages carry a `fileid` but no `reqid`, so they are not taken for the reply.
  const write = (fileid: string) =>
    socket.emitWithAck('sendmsg', { cmd: 'convertdesign2code', sessionID: '', fileid, data: { reqid: fileid, prompt: '' } });
  // A missing message has to reject, because `vi.waitFor` tries again on a failure but would
  // accept `undefined` as the result.
  const answerTo = (reqid: string) =>
    vi.waitFor(() => heard.find((message) => message.reqid === reqid) ?? Promise.reject(new Error('No answer')), 30_000);
  return { heard, write, answerTo, leave: () => socket.disconnect() };
}

test('the model writes a file from its outline, and everybody finds it', async () => {
  const { id, listOf } = await openProject('Reviewer');
  const [mine, hers] = [listOf(ada), listOf(grace)];
  const file = newFile('Buy');
  await mine.create(file);
  const [window, other] = [await join(ada, id), await join(grace, id)];
  const page =
    '<html>\n<head>\n<link rel="stylesheet" href="https://old.example/bootstrap.css">\n</head><body><button class="btn">Buy</button></body></html>';
  script = () => `Here it is:\n\`\`\`html\n${page}\n\`\`\`\nDone.`;
  await window.write(file.id);
  expect(await window.answerTo(file.id)).toMatchObject({ data: { fileid: file.id } });
  // `JSON.stringify` writes line breaks as `\n` in two characters, so `.*` can reach from the
  // outline to a later line of the message.
  expect(JSON.stringify(model.asked.at(-1)?.messages.at(-1))).toMatch(/Button 0,0 9x9.*Bootstrap/);
  await hers.refresh();
  const [found] = hers.files;
  expect(found).toMatchObject({ name: 'Buy', generated: true, creator: ada.username });
  const code = await manager.downloadBuildFile(grace, id, ada.company, file.id, found?.revid ?? '');
  // The page already has one stylesheet link, so a count of 1 means that none is left beside
  // another. The model's words before and after the fenced block must not end up in the code.
  expect([code.match(/<link/g)?.length, code.includes('Here'), code.endsWith('</html>')]).toEqual([1, false, true]);
  expect(other.heard.filter(({ cmd }) => cmd === 'codefiles').length).toBeGreaterThan(0);
  expect(other.heard.filter(({ cmd }) => cmd === 'codepart')).toContainEqual(
    expect.objectContaining({ fileid: file.id, text: expect.any(String) }),
  );

  script = () => ({ status: 500, error: 'gone' });
  await window.write(newFile('Nobody').id);
  const second = newFile('Again');
  await mine.create(second);
  await window.write(second.id);
  expect(await window.answerTo(second.id)).toMatchObject({ error: expect.stringContaining('model') });
  expect(mine.find(second.id)?.generated).toBe(false);
  // Grace is a Reviewer here and may not rename. Her list must still show the old name after the
  // refusal.
  await expect(hers.rename(file.id, 'Mine')).rejects.toThrow();
  expect(hers.find(file.id)?.name).toBe('Buy');
});

test('while a file is being written, everybody sees it, and nobody else has it written', async () => {
  const { id, listOf } = await openProject('Editor');
  const [mine, hers] = [listOf(ada), listOf(grace)];
  const file = newFile('Buy');
  await mine.create(file);
  const [window, other] = [await join(ada, id), await join(grace, id)];
  const writing = (list: CodeFileList) => list.refresh().then(() => list.writing);
  // With this script the write does not end by itself: the file stays in `writing` until the
  // window that asked for it leaves.
  script = () => 'nothing';
  await window.write(file.id);
  await vi.waitFor(async () => expect(await writing(hers)).toEqual([file.id]), 30_000);
  await other.write(file.id);
  expect(await other.answerTo(file.id)).toMatchObject({ error: expect.stringContaining('already') });
  // The refused second request must not clear the mark of the write that is still going on.
  expect(await writing(hers)).toEqual([file.id]);
  window.leave();
  await vi.waitFor(async () => expect(await writing(hers)).toEqual([]), 30_000);

  const second = newFile('Sell');
  await hers.create(second);
  // An answer in plain prose holds no page, so it has to end as an error and leave the file
  // ungenerated.
  script = () => "I'm sorry, but I can't assist with that request.";
  await other.write(second.id);
  expect(await other.answerTo(second.id)).toMatchObject({ error: expect.any(String) });
  expect(await writing(hers)).toEqual([]);
  expect(hers.find(second.id)?.generated).toBe(false);
});

test('two who make, nest, move and delete files at random, with cuts, end with the same tree of all files', {
  timeout: 240_000,
}, async () => {
  const { listOf } = await openProject('Editor');
  let seed = 7;
  const random = (below: number) => {
    // The fixed seed gives the same numbers in each run: the first step is 7 * 48271 = 337897,
    // which `random(8)` would turn into 1. The product stays below 2^53, so it is exact.
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  let hasCuts = true;
  /** Cuts the connection at random, before or after the service has done what was asked. */
  const cutting = new Proxy(manager, {
    get:
      (calls, method: keyof typeof manager) =>
      async (...given: never[]) => {
        // Of the eight values, 0 loses the call before the service sees it and 1 loses the answer
        // after the work is done. Without cuts, 9 matches neither.
        const cut = hasCuts ? random(8) : 9;
        if (cut === 0) throw new Error('Cut');
        const answer = await (calls[method] as (...given: never[]) => Promise<unknown>)(...given);
        if (cut === 1) throw new Error('Cut');
        return answer;
      },
  });
  const lists = [listOf(ada, cutting), listOf(grace, cutting)];
  const act = async (list: CodeFileList, name: string) => {
    const any = () => list.entries[random(Math.max(1, list.entries.length))]?.id ?? '';
    const [one, other] = [any(), any()];
    // Creating stands here twice, so that it is drawn two times in five and the tree grows faster
    // than deleting shrinks it.
    const deeds = [
      () => list.create(newFile(name)),
      () => list.create(newFile(name)),
      () => list.arrange((entries) => moveEntry(entries, one, other)),
      () => list.arrange((entries) => moveEntry(entries, one, '', other)),
      () => one && list.delete(one),
    ];
    await Promise.resolve(deeds[random(deeds.length)]?.()).catch(() => {});
  };
  for (let round = 0; round < 60; round++) await Promise.all(lists.map((list, index) => act(list, `${round} ${index}`)));
  // Cuts end before the last refresh, which would otherwise fail at random and leave a list out of
  // date.
  hasCuts = false;
  for (const list of lists) await list.refresh();
  const [mine, hers] = lists.map(({ entries }) => entries);
  expect(mine).toEqual(hers);
  // The tree must hold each file once: a lost, doubled or left-over entry would make the sorted
  // ids differ. The two checks after it keep an empty or flat tree from passing.
  expect(mine?.map(({ id }) => id).sort()).toEqual(lists[0]?.files.map(({ id }) => id).sort());
  expect(mine?.some(({ parentid }) => parentid)).toBe(true);
  expect(mine?.length).toBeGreaterThan(5);
});
