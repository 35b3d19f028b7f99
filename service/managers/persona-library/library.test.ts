/*
 * Tests the persona library from outside, through a running service with a test model that always
 * gives the same three keywords. Ada owns the board, mate edits it and is in her team, guest only
 * reviews it, and stranger has no part in it. Changes go over sockets opened by join, while listed
 * reads the shelves through the manager call. The users and the board are shared by both tests.
 */
import { randomUUID } from 'node:crypto';
import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_ConceptBuilderManager } from '#contract/managers/QZ_ConceptBuilderManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { personaCategories } from '#contract/personas.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import type { LibraryAnswer } from '#contract/rooms/persona-library.ts';
import { type ClientEvents, joinString, type ServerEvents } from '#contract/rooms/room.ts';
import { startTestModel } from '../../ai/model/startTestModel.ts';
import { startTestService } from '../../startTestService.ts';

const model = await startTestModel(() => JSON.stringify({ words: ['puzzle', 'quiz', 'toy'] }));
// Set before the service starts, so that it runs with the test model from the beginning.
Object.assign(process.env, { QZ_AI: model.url });
const service = await startTestService();
afterAll(() => service.close());
afterAll(() => model.close());
const ada = await service.signUp('ada@example.com');
const [mate, guest, stranger] = [
  await service.signUp('mate@example.com'),
  await service.signUp('guest@example.com'),
  await service.signUp('stranger@example.com'),
];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
await projects.create(ada, { id: 'board', title: 'Board', projectType: 'pinpage', drawingType: 'mindcove' });
await projects.addCollaborator(ada, 'board', mate.username, 'Editor');
// Being an Editor of the board does not by itself show the team shelf; guest stays out of the team
// to prove the difference.
service.addToTeam(ada, mate);
await projects.addCollaborator(ada, 'board', guest.username, 'Reviewer');

async function join(user: UserRecord) {
  const auth = { username: user.username, password: user.password };
  // The forceNew option gives each user a connection of their own, where socket.io might otherwise
  // share one for the same address.
  const socket: Socket<ServerEvents, ClientEvents> = io(service.url, { auth, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  const answers: LibraryAnswer[] = [];
  // Listens before joining and keeps every message, because an answer may arrive before anybody
  // waits for it.
  socket.on('updatemsg', (_name, message) => void answers.push(message as never));
  await socket.emitWithAck('adduser', joinString(randomUUID(), user.username, 'board'));
  return async (calltype: string, data: object): Promise<LibraryAnswer> => {
    const reqid = randomUUID();
    const message = { cmd: 'conceptbuilderlibrary', sessionID: '', calltype, data: { ...data, reqid } };
    const reply = await socket.emitWithAck('sendmsg', message as never);
    // Turns a refusal into an error, so that the tests can expect a rejection with its words.
    if ('refused' in reply) throw new Error(reply.refused);
    // The reply to sendmsg only says whether the command was taken; the answer is a message of its
    // own. The rejected promise makes waitFor look again until the reqid turns up or 30 seconds
    // have passed.
    return vi.waitFor(() => answers.find((answer) => answer.reqid === reqid) ?? Promise.reject(new Error('Not heard')), 30_000);
  };
}

const listed = async (user: UserRecord, shelf: 'public' | 'team', category = 'all') =>
  service.manager<QZ_ConceptBuilderManager>('QZ_ConceptBuilderManager', user).listConceptBuilders(shelf, category, '', 100, 0, '', null);

/**
 * The unknown category and the blank question are there on purpose, to show how save tidies a
 * draft.
 */
const written = {
  name: 'Pia',
  description: 'Knows toys',
  category: 'nonsense',
  builderRole: 'Toy maker',
  systemPrompt: 'Play.',
  iconUrl: '',
  iconStyleGuide: '',
  starterQuestions: ['Which toy?', ' '],
};

test('the public shelf has somebody for each category, with an icon, and nobody may change it', async () => {
  const rows = await listed(stranger, 'public');
  // Compares lists instead of a yes or no, so that a failure names the categories that have
  // nobody.
  expect(Object.keys(personaCategories).filter((category) => !rows.some((row) => row.category === category))).toEqual([]);
  const pictures = await Promise.all(rows.map(({ iconUrl }) => fetch(iconUrl)));
  expect(rows.filter((_, index) => pictures[index]?.status !== 200).map(({ iconUrl }) => iconUrl)).toEqual([]);
  expect((await listed(stranger, 'public', 'games')).map(({ category }) => category)).toEqual(['games', 'games']);
  const call = await join(ada);
  // Ada can see the public persona, so this is the refusal to change it and not the one for a
  // persona that is gone.
  await expect(call('delete', { conceptBuilderId: 'games' })).rejects.toThrow('may change');
  await expect(call('save', { conceptBuilderId: 'games', conceptBuilder: written })).rejects.toThrow('may change');
});

test('what is written on a board is for its team; its author and the owner of the team change it', async () => {
  const [owner, author, reviewer] = [await join(ada), await join(mate), await join(guest)];
  const { conceptBuilder } = await author('save', { conceptBuilder: written });
  const { id = '' } = conceptBuilder ?? {};
  expect(conceptBuilder).toMatchObject({ name: 'Pia', category: 'general', starterQuestions: ['Which toy?'], canEdit: true });
  expect((await listed(ada, 'team')).map(({ name, starterQuestionsJson }) => [name, starterQuestionsJson])).toEqual([
    ['Pia', '["Which toy?"]'],
  ]);
  // The keywords are written after the save has answered, so they have to be waited for.
  await vi.waitFor(async () => expect((await listed(ada, 'team'))[0]?.matchKeywords).toBe('puzzle quiz toy'), 30_000);
  expect([await listed(stranger, 'team'), await listed(guest, 'team')]).toEqual([[], []]);
  // Refused because the command needs an Editor, before the library is asked at all.
  await expect(reviewer('get', { conceptBuilderId: id })).rejects.toThrow();
  await expect(reviewer('save', { conceptBuilder: written })).rejects.toThrow();
  await owner('get', { conceptBuilderId: id });
  // Owner's one get has raised the count from 0 to 1, and saving under the same id keeps it while
  // the name changes.
  expect(await owner('save', { conceptBuilderId: id, conceptBuilder: { ...written, name: 'Pim' } })).toMatchObject({
    conceptBuilder: { id, name: 'Pim', usageCount: 1 },
  });
  // An icon address from elsewhere must be refused, even when the author of the persona sends it.
  const foreign = { ...written, iconUrl: 'https://spy.example/icon.png' };
  await expect(author('save', { conceptBuilderId: id, conceptBuilder: foreign })).rejects.toThrow('pictures');
  await author('delete', { conceptBuilderId: id });
  await expect(author('get', { conceptBuilderId: id })).rejects.toThrow('no longer');
});
