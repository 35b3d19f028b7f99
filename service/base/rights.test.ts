/*
 * Starts one service, gives Ada a project and a workspace, and tries the entries of the registry
 * and of noticeCommands on them as four different askers. For a call or path, tryAll lets sampleOf
 * build arguments from the shape, and check runs the attempt, holds the answer against refusalOf
 * and compares Ada's rows as herWork reads them. Socket commands go through check directly, and
 * notices through tell, which also listens at the receiver. The tests share one database and one
 * project, so they rely on check rolling back what an attempt wrote and on each group closing the
 * public link again.
 */
import { io, type Socket } from 'socket.io-client';
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { z } from 'zod';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { newActivity, type QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { type Notice, noticePath } from '#contract/notices/channel.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { callPath, encodeValue, proofOf, writeBatch } from '#contract/remote-call.ts';
import { joinString } from '#contract/rooms/room.ts';
import { projectId, spaceId, user } from '#contract/shapes.ts';
import { noticeCommands } from '../notices/commands.ts';
import { startTestService } from '../startTestService.ts';
import { registry } from './Registry.ts';
import type { Entrance, Right } from './rights.ts';

// Whatever the service has is tried on Ada's project and workspace, with values made from its shape. Beside what it declares about
// who may ask, two things hold for all: her work stays as it is, and only members read it. A visitor reads it without its people.

// A model that runs on this machine would take its time to answer.
vi.stubEnv('QZ_AI', 'off');
const service = await startTestService();
afterAll(() => service.close());
const { database } = service.inside;
const [ada, stranger, reviewer] = [
  await service.signUp('ada@example.com'),
  await service.signUp('stranger@example.com'),
  await service.signUp('reviewer@example.com'),
];
const [project, space, page, secret] = ['her-project', 'her-space', 'her-page', 'confidential'];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(ada.company, { id: space, title: secret }, ada);
await projects.create(ada, {
  id: project,
  spaceId: space,
  title: secret,
  data: secret,
  projectType: 'uidrawing',
  drawingType: 'wireframe',
});
await projects.savePage(ada, { projectid: project, eid: page, name: secret, data: secret });
await service.upload(ada, 'upload', { project, uid: page }, secret);
// The reviewer becomes a member of the workspace only, with no row for the project itself.
database.run("INSERT INTO spaceMembers (spaceid, userid, type) VALUES (?, ?, 'Reviewer')", space, reviewer.username);

// Their first call leaves this. Within an attempt each would: her work would be read after all of them.
for (const asker of [stranger, reviewer]) service.inside.accounts.fileKeyOf(asker);

const askers = [
  { who: 'nobody', asker: undefined },
  { who: 'a stranger', asker: stranger },
  { who: 'a reviewer', asker: reviewer },
  { who: 'a visitor of her public link', asker: undefined, share: 1 },
];

describe.each(askers)('$who', ({ asker, share = 0 }) => {
  // Vitest runs the returned function after the group, so the link is open during the visitor's
  // tests alone. Both updates lie outside the savepoint of check and so outlast the single
  // attempts.
  beforeAll(() => {
    database.run('UPDATE projects SET share = ?, publicURL = id WHERE id = ?', share, project);
    return () => database.run('UPDATE projects SET share = 0 WHERE id = ?', project);
  });

  test.each([...registry.calls])('calls %s', (name, entrance) =>
    tryAll(entrance, asker, (fields) => {
      const [manager = '', method = ''] = name.split('.');
      // Arguments travel by position: the order of the keys in the shape is the order of the
      // values.
      const values = Object.keys(entrance.shape.shape).map((argument) => encodeValue(fields[argument]));
      return ask(callPath(manager, method), asker, { method: 'POST', body: writeBatch([{ manager, method, values }], 'test') });
    }),
  );

  test.each([...registry.paths])('asks %s', async (name, { entrance, largestFile }) => {
    const [method = '', pattern = ''] = name.split(' /');
    const addressOf = (fields: Fields) => pattern.replace(/:(\w+)|\*/g, (star, field = star) => String(fields[field] ?? 'any'));
    await tryAll(entrance, asker, async (fields) => {
      const texts = Object.fromEntries(Object.entries(fields).map(([field, value]) => [field, String(value)]));
      if (largestFile) return (await service.upload(asker, addressOf(fields), texts, 'GIF89a'))[1];
      // A GET request cannot carry a body, so the fields go into the query as well as into the
      // address.
      if (method === 'GET') return ask(`${addressOf(fields)}?${new URLSearchParams(texts)}`, asker, {});
      return ask(addressOf(fields), asker, { method, body: JSON.stringify(fields) });
    });
    // This goes past check: nothing is rolled back, and only the failure text is looked for.
    // Without fields each placeholder becomes "any".
    expect(await ask(addressOf({}), asker, { method }), 'without a body').not.toContain(failure);
  });

  test.each([...registry.commands])('sends %s', async (cmd, { role, shape }) => {
    const socket = connect(asker);
    if (!asker) return expect(await whyRefused(socket)).toBe('auth_required');
    const { username } = asker;
    // Joining is acknowledged before check starts, so what it writes does not count as written by
    // the command.
    await socket.emitWithAck('adduser', joinString('session', username, project));
    // Spread last below, so these fields replace sampled ones of the same name.
    const signature = { cmd, document: page, writer: `${username}/window`, number: 1 };
    await check({ who: role, of: 'project' }, asker, async () =>
      JSON.stringify(await socket.emitWithAck('sendmsg', { ...Object(sampleOf(shape, '', page)), ...signature })),
    );
  });

  test.each(Object.keys(noticeCommands))('tells her %s', async (cmd) => {
    if (!asker) return expect(await whyRefused(connect(asker, noticePath))).toBe('auth_invalid');
    const heard = await tell(cmd, asker, ada);
    // The reviewer reaches Ada with notices about comments and with the two exact names; from the
    // stranger she must hear nothing.
    const mayTell = asker === reviewer && /[cC]omment|^notification_sync$|^project_left$/.test(cmd);
    // The notice claimed Ada as sender, yet the name heard must be that of the account which sent
    // it. toEqual treats undefined fields as absent, so this also demands that message and
    // activity were dropped.
    expect(heard.map(({ sender, message, activity }) => ({ sender, message, activity }))).toEqual(
      mayTell ? [{ sender: asker.username }] : [],
    );
  });
});

test.each(Object.keys(noticeCommands))('a stranger whom she names does not hear %s', async (cmd) => {
  expect(await tell(cmd, ada, stranger)).toEqual([]);
});

type Fields = Record<string, unknown>;

const failure = 'The service could not do this.';

/** An id that its shape does not mark as one of a project or workspace may be meant as either. */
async function tryAll({ shape, guarded }: Entrance, asker: UserRecord | undefined, send: (fields: Fields) => Promise<string>) {
  const samples = [page, project, space].map((anyId) => sampleOf(shape, '', anyId) as Fields);
  // Most have no such id, and would be tried three times.
  for (const fields of new Map(samples.map((fields) => [JSON.stringify(fields), fields])).values()) {
    // A sample that does not fit would be refused for its shape, and the right would never be put
    // to the test.
    expect(shape.safeParse(fields).error?.issues, 'No value was found for a shape: give it .meta({ examples: […] })').toBeUndefined();
    await check(guarded.right, asker, () => send(fields));
  }
}

async function check(right: Right, asker: UserRecord | undefined, attempt: () => Promise<string>): Promise<void> {
  // SQLite counts changed rows per connection and does not take them back on a rollback, so only a
  // difference between two readings means something. The test and the service must share this
  // connection, for the count as for the savepoint.
  const written = () => database.get<{ count: number }>('SELECT total_changes() AS count')?.count;
  const before = written();
  let after: unknown[] | undefined;
  database.run('SAVEPOINT attempt');
  try {
    const answer = await attempt();
    // Where the asker is entitled, the refusal is empty and any answer contains it; the lines
    // below then carry the test.
    expect(answer).toContain(refusalOf(right, asker));
    expect(answer).not.toContain(failure);
    // An admitted visitor may read the confidential text but not learn Ada's name; others who are
    // no members must not see the text. The reviewer may read both.
    if (asker !== reviewer) expect(answer).not.toContain(admitsVisitor(right) ? ada.username : secret);
    // Most attempts write nothing at all, and reading her work takes longer than they do.
    if (written() !== before) after = herWork(asker);
  } finally {
    // ROLLBACK TO undoes the writes but leaves the savepoint open; RELEASE then ends it. Being in
    // finally, both also run when an expectation fails, so the next test starts from the same
    // rows.
    database.run('ROLLBACK TO attempt');
    database.run('RELEASE attempt');
  }
  // After the rollback the rows are again as before the attempt, so this second reading serves as
  // the earlier state and none has to be taken up front.
  if (after) expect(after).toEqual(herWork(asker));
}

/** What the receiver hears of a notice that claims to be Ada's, and that she was removed and her project renamed. */
async function tell(cmd: string, sender: UserRecord, receiver: UserRecord): Promise<Notice[]> {
  const [from, to] = [connect(sender, noticePath), connect(receiver, noticePath)];
  const heard: Notice[] = [];
  to.on('updatemsg', (_name, notice) => heard.push(notice));
  // An answer comes after all that was sent to this socket before.
  const catchUp = () => to.emitWithAck('sendmsg', {});
  // Waits until the receiver is connected. A notice sent sooner could go unheard, and an empty
  // list would prove nothing.
  await catchUp();
  const notice = {
    cmd,
    sessionID: 'session',
    sender: ada.username,
    collaborators: [receiver.username],
    userObj: { userid: ada.username },
    space: { id: space },
    project: { id: project },
    message: 'Forged',
    logcmd: 'PROJECT-RENAMED',
    activity: { ...Object(sampleOf(newActivity, '', page)), type: 'project' },
  };
  await check({ who: 'signedIn' }, sender, async () => JSON.stringify(await from.emitWithAck('sendmsg', notice)));
  await catchUp();
  return heard;
}

function connect(asker: UserRecord | undefined, path?: string): Socket {
  const auth = { username: asker?.username, password: asker?.password };
  // Without reconnection a refused socket stays refused. An undefined path spreads to nothing and
  // leaves the default one.
  const socket = io(service.url, { auth, ...(path && { path }), transports: ['websocket'], forceNew: true, reconnection: false });
  onTestFinished(() => void socket.disconnect());
  return socket;
}

/**
 * Stays pending if the connection succeeds, so the test then fails by its timeout.
 */
const whyRefused = (socket: Socket) => new Promise((resolve) => socket.on('connect_error', ({ message }) => resolve(message)));

/**
 * Reads the current share value, so the same right admits the visitor of the public link but not
 * "nobody", though neither has an account.
 */
const admitsVisitor = (right: Right) => 'orVisitor' in right && database.get('SELECT 1 FROM projects WHERE id = ? AND share', project);

/** The refusal; empty if the user may ask. */
function refusalOf(right: Right, asker: UserRecord | undefined): string {
  // The order matters. For a Reviewer right in a project, nobody is asked to sign in, the stranger
  // has no access, and the reviewer gets the empty text; a higher role gives the reviewer the last
  // refusal. signedIn is settled before the stranger is singled out, since the stranger is signed
  // in too.
  if (right.who === 'anybody' || admitsVisitor(right)) return '';
  if (!asker) return 'Please sign in again.';
  if (right.who === 'signedIn') return '';
  if (asker === stranger) return 'You have no access to this';
  return right.who === 'Reviewer' ? '' : 'Your role in this';
}

/** Where rows name a project or workspace. */
const columns = database.all<{ table: string; column: string }>(
  `SELECT tables.name AS 'table', columns.name AS column FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns
   WHERE tables.type = 'table' AND lower(columns.name) IN ('projectid', 'spaceid')`,
);

/** A reviewer may attach files, leave, set the timer, and write rows that name the reviewer, such as comments; the others add nothing to it in any table. */
function herWork(asker: UserRecord | undefined): unknown[] {
  const butForReviewer = `NOT (userid = '${reviewer.username}' AND type = 'Reviewer')`;
  const rows = [
    `users WHERE company = '${ada.company}'`,
    `companies WHERE id = '${ada.company}'`,
    `credentials WHERE username = '${ada.username}'`,
    `spaces WHERE clientid = '${ada.company}'`,
    `projects WHERE company = '${ada.company}' OR spaceId = '${space}'`,
    `spaceMembers WHERE spaceid = '${space}' AND ${butForReviewer}`,
    `projectMembers WHERE projectid = '${project}' AND ${butForReviewer}`,
    ...['projectXML', 'pages', 'roomEdits', 'savedComponents'].map((table) => `${table} WHERE projectid = '${project}'`),
    `files WHERE instr(path, '${ada.company}') AND NOT (uploader IS '${reviewer.username}' AND instr(path, '/feedback/'))`,
  ];
  const read = (from: string) => database.all<object>(`SELECT * FROM ${from}`);
  const isAskersOwn = (row: object) => asker === reviewer && JSON.stringify(row).includes(reviewer.username);
  // Table names come from the schema, so a new table with such a column is compared without a
  // change here. A column projectId is matched with her-project, spaceid with her-space.
  const ofHers = columns
    .filter(({ table }) => asker !== reviewer || table !== 'timers')
    .map(({ table, column }) => read(`${table} WHERE ${column} = '${/project/i.test(column) ? project : space}'`));
  return [...rows.map(read), ...ofHers.map((found) => found.filter((row) => !isAskersOwn(row)))];
}

async function ask(path: string, asker: UserRecord | undefined, options: RequestInit): Promise<string> {
  const headers = { ...proofOf(asker), ...(typeof options.body === 'string' && { 'Content-Type': 'application/json' }) };
  // A redirect is read as the answer itself and not followed.
  return (await fetch(service.url + path, { ...options, headers, redirect: 'manual' })).text();
}

/** A value of the shape that names Ada and what is hers wherever it can. */
function sampleOf(shape: z.core.$ZodType, name: string, anyId: string): unknown {
  const [example] = (z.globalRegistry.get(shape)?.examples ?? []) as unknown[];
  if (example !== undefined) return example;
  // Compared by identity, as pathTo does when it looks for the subject of a right.
  if (shape === projectId) return project;
  if (shape === spaceId) return space;
  // Not even her true record among the arguments speaks for her.
  if (shape === user) return ada;
  // Optional and nullable fields are filled too, so that they also name what is Ada's.
  if (shape instanceof z.ZodOptional || shape instanceof z.ZodNullable || shape instanceof z.ZodDefault || shape instanceof z.ZodReadonly)
    return sampleOf(shape.unwrap(), name, anyId);
  if (shape instanceof z.ZodObject)
    return Object.fromEntries(Object.entries(shape.shape).map(([field, inner]) => [field, sampleOf(inner, field, anyId)]));
  if (shape instanceof z.ZodArray) return [sampleOf(shape.element, name, anyId)];
  if (shape instanceof z.ZodTuple) return shape.def.items.map((item) => sampleOf(item, name, anyId));
  if (shape instanceof z.ZodUnion) return sampleOf(shape.options[0] as z.ZodType, name, anyId);
  if (shape instanceof z.ZodEnum) return shape.options[0];
  if (shape instanceof z.ZodLiteral) return [...shape.values][0];
  // The name of the enclosing field decides what is tried first, and the first value the shape
  // accepts wins. A text called companyId becomes Ada's company, a text called title becomes
  // anyId, and a number falls through to 1. If nothing fits, the result is undefined and tryAll
  // reports the shape.
  const named = namedValues.filter(([pattern]) => pattern.test(name)).map(([, value]) => value);
  return [...named, anyId, ada.username, 1, '1', true, '[]', '{}', {}, [], new Date(), service.url].find(
    (value) => z.safeParse(shape, value).success,
  );
}

const namedValues: [RegExp, string][] = [
  [/^\*$/, `images/${page}`],
  [/user|mail|uname|receiver|collaborator|owner/i, ada.username],
  [/company|client/i, ada.company],
  [/project.*id/i, project],
  [/space.*id/i, space],
];
