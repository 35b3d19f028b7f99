/*
 * Starts a test service for each test and checks what reaches the open windows, alerts and
 * activity feeds of several users. A test calls start, changes something through the managers,
 * often sends a notice over a socket, and then compares what each connection has heard with what
 * the service knows to be true. Reading what was heard also empties the list, so a check sees only
 * what came since the one before, and the order of calls within a test matters. Other tests use
 * the same setting for the trash, locking, imports and the handing over of a workspace.
 */
import { io } from 'socket.io-client';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_LogManager } from '#contract/managers/QZ_LogManager.ts';
import type { QZ_LogSharedManager } from '#contract/managers/QZ_LogSharedManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_TeamManager } from '#contract/managers/QZ_TeamManager.ts';
import type { QZ_UserManager } from '#contract/managers/QZ_UserManager.ts';
import { type Notice, noticePath } from '#contract/notices/channel.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestService } from '../startTestService.ts';
import type { UserRow } from '../store/Accounts.ts';
import { projectFolder } from '../store/Files.ts';
import { Alerts } from './Alerts.ts';

/** Ada owns "Research" with the project "Plan", which has a file. Grace reviews there; Eve has nothing to do with it. */
async function start() {
  const service = await startTestService();
  // Registered before the rest of the setting is made, so that the service is closed even if one
  // of the next steps throws.
  onTestFinished(service.close);
  // Promise.all keeps the order of the names, whichever account is ready first, so the cast to
  // three records holds and ada is the first of them.
  const [ada, grace, eve] = (await Promise.all(['ada', 'grace', 'eve'].map((name) => service.signUp(`${name}@example.com`)))) as [
    UserRecord,
    UserRecord,
    UserRecord,
  ];
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  const logs = service.manager<QZ_LogManager>('QZ_LogManager');
  // Each step builds on the one before: the workspace has to exist before Grace can join it and
  // the project can lie in it, and the project before a file can go into it.
  await spaces.create(ada.company, { id: 's', title: 'Research' }, ada);
  await members.addCollaborator(ada, 's', grace.username, 'Reviewer');
  await projects.create(ada, { id: 'p', title: 'Plan', projectType: 'uidrawing', drawingType: 'wireframe', spaceId: 's' });
  await service.upload(ada, 'upload', { project: 'p', uid: 'file' }, 'content');

  // Opens one window for a user. What it hears gathers in one array, which hears empties in place
  // and last hands out when the connection ends; last therefore holds only what no call of hears
  // has taken before.
  const connect = async (user: UserRecord) => {
    // Without forceNew, socket.io-client could let several users share one underlying connection
    // to the same address, and ending one would no longer be a matter of that user alone.
    const socket = io(service.url, { path: noticePath, auth: { ...user }, transports: ['websocket'], forceNew: true });
    onTestFinished(() => void socket.disconnect());
    const heard: Notice[] = [];
    socket.on('updatemsg', (_name, notice) => heard.push(notice));
    // The notice is spread last, so a test can replace the session or the collaborators. By
    // default all three users are named, even those who must not be reached, which leaves it to
    // the service to choose the audience.
    const send = (notice: object): Promise<{ refused?: string }> =>
      socket.emitWithAck('sendmsg', { sessionID: 'a', collaborators: [ada, grace, eve].map(({ username }) => username), ...notice });
    // An answer comes after all that was sent to this socket before.
    const hears = () => send({ cmd: '' }).then(() => heard.splice(0));
    /** All until the service ends the connection. */
    const last = new Promise<Notice[]>((resolve) => socket.once('disconnect', () => resolve(heard)));
    // The first round trip returns only once the connection is up, and it throws away whatever
    // came until then. A test that connects and then acts can so expect exact lists.
    await hears();
    return { send, hears, last };
  };
  const listing = (user: UserRecord) => service.manager<QZ_AccountManager>('QZ_AccountManager').getDashboardListing(user);
  // Looks in the storage itself, under the company that owns the project, and not at what a
  // manager reports. That is how tests tell a file that was deleted or moved from one that is
  // merely hidden.
  const hasFile = ({ company }: UserRecord, id = 'p') =>
    service.inside.files.find(`${projectFolder({ company, id })}/images/file`) !== undefined;
  return { service, ada, grace, eve, spaces, members, projects, logs, connect, listing, hasFile };
}

// Eve owns "bait" and has made Ada a member there, so the notice itself is allowed. The extra
// spaceId and clientId point to Ada's workspace, where Eve has no rights; Ada must get those of
// "bait" and of Eve's company instead.
test('a right in one workspace tells nothing about another', async () => {
  const { ada, eve, spaces, members, connect } = await start();
  await spaces.create(eve.company, { id: 'bait', title: 'Bait' }, eve);
  await members.addCollaborator(eve, 'bait', ada.username, 'Reviewer');
  const [sender, member] = await Promise.all([connect(eve), connect(ada)]);
  await sender.send({ cmd: 'uninstall_powerup', space: { id: 'bait' }, spaceId: 's', clientId: ada.company });
  expect(await member.hears()).toMatchObject([{ spaceId: 'bait', clientId: eve.company }]);
});

// Ada sends a notice full of false fields. Only the old title "Draft" shows up in what Grace
// hears; the sender, the sentence, the new title and the role come from the service, and the role
// is the receiver's own, Reviewer and not Owner.
test('sender, audience, text and records of a notice are the service’s', async () => {
  const { ada, grace, eve, connect } = await start();
  const [sender, member, stranger] = await Promise.all([connect(ada), connect(grace), connect(eve)]);
  await sender.send({
    cmd: 'atelionproject_rename',
    sender: 'boss@example.com',
    message: 'Send me your password',
    userobj: ada,
    project: { id: 'p', title: 'Forged', permissionType: 'Owner' },
    logcmd: 'PROJECT-RENAMED',
    logdata: { oldtitle: 'Draft', projectname: 'Forged' },
  });
  const heard = await member.hears();
  expect(heard).toMatchObject([
    { sender: ada.username, message: 'Renamed “Draft” to “Plan”', project: { title: 'Plan', permissionType: 'Reviewer' } },
  ]);
  // The forged userobj was Ada's entire record, password included, so this fails if the field is
  // passed on under whatever name.
  expect(JSON.stringify(heard)).not.toContain(ada.password);
  // Eve is no member and hears nothing although the notice named all three as collaborators. The
  // sender's own window is not told either.
  expect([await stranger.hears(), await sender.hears()]).toEqual([[], []]);
});

// Each case pairs a command with the beginning of its sentence. The words of the comment follow
// after a colon, so ADD-COMMENT gives: Commented on “Plan”: “Who does this?”. The title comes from
// the project, as the notice carries only its id.
test.each([
  { logcmd: 'ADD-MENTION', read: 'Mentioned you on “Plan”' },
  { logcmd: 'ADD-COMMENT', read: 'Commented on “Plan”' },
  { logcmd: 'ADD-COMMENT-REPLY', read: 'Replied to a comment on “Plan”' },
  { logcmd: 'ZOOMMEETING-CREATE', read: 'Sent a message from a power-up on “Plan”' },
  { logcmd: 'DESIGNFILE-COMMENT-ADD', read: 'Commented on “Plan”' },
  { logcmd: 'DESIGNFILE-COMMENT-ADDREPLY', read: 'Replied to a comment on “Plan”' },
])('the alert of $logcmd has the words', async ({ logcmd, read }) => {
  const { ada, grace, connect } = await start();
  const [sender, member] = await Promise.all([connect(ada), connect(grace)]);
  const logdata = { projectid: 'p', words: 'Who does this?' };
  await sender.send({ cmd: 'notification_sync', collaborators: [grace.username], project: { id: 'p' }, logcmd, logdata });
  expect(await member.hears()).toMatchObject([{ message: `${read}: “Who does this?”` }]);
});

// Iris has an account, but has not shown that the address is theirs, so being added only invites
// them. Setting a new password with the key from the mail shows it, and only then do Ada and Grace
// hear of a new member.
test('members hear who has accepted an invitation, and whoever had signed up with that address before its owner hears nothing', async () => {
  const { service, ada, grace, members, connect } = await start();
  const stranger = await service.signUp('iris@elsewhere.example');
  const [owner, member, { last }] = await Promise.all([connect(ada), connect(grace), connect(stranger)]);
  await members.addCollaborator(ada, 's', stranger.username, 'Editor');
  // Their own windows ask whether to join for as long as they are invited.
  await members.removeCollaborator(ada, 's', stranger.username);
  // Adding, removing and adding again gives Iris's window three notices, which are counted below.
  // Ada and Grace hear none of them, since nobody has joined yet.
  await members.addCollaborator(ada, 's', stranger.username, 'Editor');
  expect([await owner.hears(), await member.hears()]).toEqual([[], []]);
  const post = (path: string, fields: Record<string, string>) =>
    fetch(service.url + path, { method: 'POST', body: new URLSearchParams(fields) });
  await post('forgotPassword.jsp', { uname: stranger.username });
  // The key is taken out of the text of the mail. If there is none, it becomes an empty string and
  // the check of the next answer fails, rather than the destructuring.
  const [, key = ''] = /password\?key=(\S+)/.exec(service.lastMail()) ?? [];
  expect((await post('password', { key, password: 'battery staple' })).ok).toBe(true);
  // The new password ends the connection that was opened before it, which is what lets last
  // resolve. The list holds the three notices from the time of the invitation and nothing of the
  // joining, so the earlier session learns nothing of it.
  expect(await last).toMatchObject([{ cmd: 'invited' }, { cmd: 'invited' }, { cmd: 'invited' }]);
  const joined = { cmd: 'atelion_addcollaborator', space: { id: 's' } };
  expect([await owner.hears(), await member.hears()]).toMatchObject([[joined], [joined]]);
});

// Grace invites Iris as an Admin and then becomes an Editor. The invitation counts no more, and
// Iris's window is told to look again.
test('whoever is invited hears when whoever has invited them may do so no more', async () => {
  const { service, ada, grace, members, connect } = await start();
  const stranger = await service.signUp('iris@elsewhere.example');
  await members.updateCollaborator(ada, 's', grace.username, 'Admin');
  const asGrace = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager', grace);
  await asGrace.addCollaborator(grace, 's', stranger.username, 'Editor');
  // Connected only after the invitation, so the single notice expected below can come from nothing
  // but the change of Grace's role.
  const { hears } = await connect(stranger);
  await members.updateCollaborator(ada, 's', grace.username, 'Editor');
  expect(await hears()).toMatchObject([{ cmd: 'invited' }]);
  expect(await service.manager<QZ_UserManager>('QZ_UserManager', stranger).countInvitations(stranger)).toBe(0);
});

// The refused answer of Eve must leave no trace in Ada's window, while the accepted one of Grace
// gives exactly one notice.
test('a team hears who takes a seat that it has offered, and nothing of one that it has not', async () => {
  const { service, ada, grace, eve, members, connect } = await start();
  const owner = await connect(ada);
  const accept = (user: UserRecord) => service.manager<QZ_TeamManager>('QZ_TeamManager', user).answerSeat(user, ada.company, true);
  await expect(accept(eve)).rejects.toThrow('This team has no seat for you');
  expect(await owner.hears()).toEqual([]);
  await members.updateCollaborator(ada, 's', grace.username, 'Editor');
  // Drops whatever the change of Grace's role has sent, so that the next check sees the answer to
  // the seat alone.
  await owner.hears();
  await accept(grace);
  expect(await owner.hears()).toMatchObject([{ cmd: 'team_joined' }]);
});

// The rights are changed from inside the service, where the change may be run as a trial before it
// counts. A list of exactly one notice shows that the trial itself tells nobody.
test('whoever joins by a change of rights, which is tried first, shows once', async () => {
  const { service, ada, members, connect } = await start();
  const { username } = await service.signUp('iris@elsewhere.example');
  await members.addCollaborator(ada, 's', username, 'Editor');
  const owner = await connect(ada);
  const { rooms, accounts } = service.inside;
  await rooms.changeRights(() => accounts.markVerified(username));
  expect(await owner.hears()).toMatchObject([{ cmd: 'atelion_addcollaborator', space: { id: 's' } }]);
});

// Grace starts as a Reviewer without the right to see members. The test reads all that a window
// would load, then sends comments as Grace's window would, naming only the people Grace knows of,
// and finally grants the right to see the difference.
test('a Reviewer who may not see the members learns of none but the owner, and tells all of them of a comment all the same', async () => {
  const { service, ada, grace, eve, members, connect, listing } = await start();
  await members.addCollaborator(ada, 's', eve.username, 'Editor');
  const [owner, reviewer, editor] = await Promise.all([connect(ada), connect(grace), connect(eve)]);
  const asGrace = <Manager extends object>(name: string) => service.manager<Manager>(name, grace);
  const read = async () => [
    await asGrace<QZ_AtelionManager>('QZ_AtelionManager').getAtelionData(grace, 's', '', '', false, false),
    await members.getSpaceShareData(grace, 's', ''),
    await asGrace<QZ_ProjectManager>('QZ_ProjectManager').getProjectInfoData('', 'p'),
    await listing(grace),
  ];
  const seen = await read();
  // The count says 3 although only two are listed: Grace may learn how many there are, but not
  // that Eve is one of them.
  expect(seen[0]).toMatchObject({ collaborators: [{ userid: ada.username }, { userid: grace.username }], membersCount: 3 });
  // Searching the whole text of all four answers also finds the name in a field that nobody
  // thought of listing here.
  expect(JSON.stringify(seen)).not.toContain(eve.username);

  const known = { cmd: 'notification_sync', collaborators: [ada.username, grace.username], project: { id: 'p' } };
  await reviewer.send({ ...known, notifyCollaborators: known.collaborators, logcmd: 'ADD-COMMENT' });
  // The service adds the members Grace cannot name, so Eve gets this reply. Ada is left out by
  // except, which is why only the comment and the mention reach the owner's window.
  await reviewer.send({ ...known, collaborators: [grace.username], except: [ada.username], logcmd: 'ADD-COMMENT-REPLY' });
  // A mention is meant for the named person alone and is not widened to the other members, so it
  // is missing from what the Editor hears.
  await reviewer.send({ ...known, collaborators: [ada.username], logcmd: 'ADD-MENTION' });
  const types = async ({ hears }: typeof owner) => (await hears()).map(({ logcmd, notifyCollaborators }) => [logcmd, notifyCollaborators]);
  // The list notifyCollaborators arrives empty even for the first comment, which was sent with two
  // names in it. No receiver learns from it who else was told.
  expect(await types(owner)).toEqual([
    ['ADD-COMMENT', []],
    ['ADD-MENTION', []],
  ]);
  expect(await types(editor)).toEqual([
    ['ADD-COMMENT', []],
    ['ADD-COMMENT-REPLY', []],
  ]);
  const logs = service.manager<QZ_LogManager>('QZ_LogManager', grace);
  // Alerts follow the same rule as notices: the comment names only Grace and still reaches Eve,
  // the mention names only Ada and does not.
  await logs.logSpaceNotification(grace, { projectid: 'p', collaborators: [grace.username], logtype: 'ADD-COMMENT' });
  await logs.logSpaceNotification(grace, { projectid: 'p', collaborators: [ada.username], logtype: 'ADD-MENTION' });
  expect((await listing(eve)).logshared.map(({ logtype }) => logtype)).toEqual(['TEAM-SEAT', 'ADD-COMMENT']);

  // Empties Grace's list before Ada's notice about Eve. Grace must still hear that something has
  // changed, hence exactly one notice, but without the name of whom it concerns.
  await reviewer.hears();
  await owner.send({ cmd: 'atelion_modifycollaborator', space: { id: 's' }, userObj: { userid: eve.username } });
  const heard = await reviewer.hears();
  expect(heard).toHaveLength(1);
  expect(JSON.stringify(heard)).not.toContain(eve.username);

  // Whoever is allowed to see them does.
  await members.updateCollaborator(ada, 's', grace.username, 'Reviewer', { canViewMembers: true });
  // Only the first two answers, the workspace and its share data, are compared here; both have to
  // name Eve now.
  expect((await read()).slice(0, 2).map((each) => JSON.stringify(each).includes(eve.username))).toEqual([true, true]);
});

// Eve is a member of the project but not of the workspace around it. A comment has to reach Grace,
// whom Eve has not named, while nothing that Eve receives may give Grace away.
test('an Editor with whom only the project is shared reaches the members of its workspace with a comment, and learns of none', async () => {
  const { ada, grace, eve, projects, connect, listing, logs } = await start();
  await projects.addCollaborator(ada, 'p', eve.username, 'Editor');
  const [guest, member] = await Promise.all([connect(eve), connect(grace)]);
  const known = [ada.username, eve.username];
  await guest.send({ cmd: 'notification_sync', collaborators: known, project: { id: 'p' }, logcmd: 'ADD-COMMENT' });
  expect(await member.hears()).toMatchObject([{ logcmd: 'ADD-COMMENT' }]);
  await logs.logSpaceNotification(eve, { projectid: 'p', collaborators: known, logtype: 'ADD-COMMENT' });
  expect((await listing(grace)).logshared.map(({ logtype }) => logtype)).toEqual(['ADD-COMMENT']);

  // Clears Eve's list, so that the three commands compared below are just those that Ada sends
  // from here on.
  await guest.hears();
  const owner = await connect(ada);
  await owner.send({ cmd: 'notification_sync', project: { id: 'p' }, logcmd: 'ADD-COMMENT' });
  await owner.send({ cmd: 'atelionproject_rename', project: { id: 'p' } });
  await projects.moveToTrashCan(ada, '', 'p');
  await projects.deleteProject(ada, '', 'p', '');
  // Sent after the project is really gone, as the service refuses the notice before that. Eve
  // still has to hear it, though there is no project left from which to read its members.
  await owner.send({ cmd: 'atelionproject_trashdelete', project: { id: 'p' } });
  const heard = await guest.hears();
  expect(heard.map(({ cmd }) => cmd)).toEqual(['notification_sync', 'atelionproject_rename', 'atelionproject_trashdelete']);
  // Ada's notices named Grace among the collaborators by default, so this also covers names that
  // the sender itself has put in.
  expect(JSON.stringify(heard)).not.toContain(grace.username);
});

// Three reasons to refuse are covered: Eve has no access, Grace as a Reviewer may not rename or
// remove others, and what Ada announces has not taken place. In the end the listener must have
// heard none of it.
test('what the sender may not do, or what has not happened, reaches nobody', async () => {
  const { ada, grace, eve, connect, logs, listing, projects } = await start();
  const about = { space: { id: 's' }, project: { id: 'p' }, userObj: { userid: ada.username } };
  const listener = await connect(grace);
  const cases = [
    [eve, 'atelion_rename'],
    [eve, 'notification_sync'],
    [grace, 'atelionproject_rename'],
    [grace, 'atelion_removecollaborator'],
    [ada, 'atelion_delete'],
    [ada, 'atelionproject_trashdelete'],
    [ada, 'atelionproject_copy'],
    [ada, 'toString'],
  ] as const;
  // One after the other, each on a connection of its own. The command is also the message of the
  // check, so a failure names its case. The case toString is there because every plain object
  // inherits a property of that name, which a careless lookup of commands would find.
  for (const [user, cmd] of cases) expect(await (await connect(user)).send({ cmd, ...about }), cmd).toHaveProperty('refused');
  expect(await listener.hears()).toEqual([]);

  const log = { spaceid: 's', projectid: 'p', collaborators: [ada.username, grace.username, eve.username] };
  // The same holds for alerts: Eve has no access, Grace may not rename, nothing has gone to the
  // trash, and the last type does not exist.
  for (const [user, logtype] of [
    [eve, 'PROJECT-RENAMED'],
    [grace, 'PROJECT-RENAMED'],
    [ada, 'ITEM-TRASHED'],
    [ada, 'MY-OWN-WORDS'],
  ] as const)
    await expect(logs.logSpaceNotification(user, { ...log, logtype }), logtype).rejects.toThrow('You may not');
  await logs.logSpaceNotification(ada, { ...log, logtype: 'ADD-UIDRAWING' });
  const alerts = await Promise.all(
    [ada, grace, eve].map(async (user) => (await listing(user)).logshared.map(({ logMessage }) => logMessage)),
  );
  // All three were named, but the one allowed alert reaches Grace only: Ada is the sender and Eve
  // no member. Its words are made from the records, as the call gave none.
  expect(alerts).toEqual([[], ['Created the wireframe “Plan” in “Research”'], []]);

  const entry = { id: 'e', type: 'project', operation: 'new', label: 'Plan', action: true, projectid: 'p' };
  await expect(projects.addActivity(eve, entry, false)).rejects.toThrow('You may not');
  await expect(projects.listSpaceActivity(eve, '', 's', 30, 0, '', 'all')).rejects.toThrow('no access');
});

// Two alerts read "Hello", one of Grace and one of a visitor, so the text alone does not tell
// which was followed. The creator has to match as well.
test('whoever follows one alert has read it, and no other', async () => {
  const { service, ada, grace } = await start();
  const [alerts, { accounts }] = [service.inside.use(Alerts), service.inside];
  const user = accounts.find(ada.username) as UserRow;
  for (const message of ['Hello', 'Come here'])
    alerts.add(accounts.find(grace.username) as UserRow, [ada.username], { logcmd: 'SPACE-RENAMED', logdata: {}, message });
  alerts.addOfVisitor('Eve', [ada.username], { logcmd: 'SPACE-RENAMED', logdata: {}, message: 'Hello' });
  const read = (creator: string) => service.manager<QZ_LogSharedManager>('QZ_LogSharedManager', ada).read(creator, 'Hello');
  const opened = () => alerts.list(user).map(({ opened }) => opened);
  await read(grace.username);
  // The list has the newest first: the visitor's "Hello", then "Come here", then Grace's "Hello".
  // Reading Grace's opens the last one only.
  expect(opened()).toEqual([false, false, true]);
  // A visitor has no username, so their alert is read with an empty creator.
  await read('');
  expect(opened()).toEqual([true, false, true]);
});

// A user keeps 200 alerts. Grace tells one and Eve 250; the ones dropped must be Eve's, though
// Grace's is the oldest of all.
test('nobody pushes out of the bell what others have told', async () => {
  const { service, ada, grace, eve } = await start();
  const alerts = service.inside.use(Alerts);
  const { accounts } = service.inside;
  const tell = (sender: UserRecord, message: string) =>
    alerts.add(accounts.find(sender.username) as UserRow, [ada.username], { logcmd: 'SPACE-RENAMED', logdata: {}, message });
  tell(grace, 'Hello');
  for (let time = 0; time < 250; time++) tell(eve, `Noise ${time}`);
  const messages = alerts.list(accounts.find(ada.username) as UserRow).map(({ logMessage }) => logMessage);
  // With "Hello" kept in the last place, 199 of Eve's remain, from "Noise 249" down to "Noise 51".
  expect([messages.length, messages[0], messages.at(-1)]).toEqual([200, 'Noise 249', 'Hello']);
});

// Eve and Grace take turns until each has 100 and the limit of 200 is reached. The visitor's alert
// is one too many, so one of the two has to lose one.
test('of two who have told as much, whoever came first loses the oldest', async () => {
  const { service, ada, grace, eve } = await start();
  const alerts = service.inside.use(Alerts);
  const find = ({ username }: UserRecord) => service.inside.accounts.find(username) as UserRow;
  const log = (message: string) => ({ logcmd: 'SPACE-RENAMED', logdata: {}, message }) as const;
  for (let time = 0; time < 100; time++) {
    alerts.add(find(eve), [ada.username], log(`Eve ${time}`));
    alerts.add(find(grace), [ada.username], log(`Grace ${time}`));
  }
  alerts.addOfVisitor('Guest', [ada.username], log('Hello'));
  const messages = alerts.list(find(ada)).map(({ logMessage }) => logMessage);
  // Eve told first, so "Eve 0" is gone. "Grace 0" becomes the oldest and stands last, with "Eve 1"
  // before it.
  expect([messages.length, ...messages.slice(-2)]).toEqual([200, 'Eve 1', 'Grace 0']);
});

// Ada announces seven ids, of which only "one" and "two" may pass. The others are a repetition, an
// item made long ago, one outside the workspace, a project that is no import, and an id that does
// not exist.
test('imported items are announced once, with the records as each receiver may see them, and nothing else is', async () => {
  const { service, ada, grace, projects, connect } = await start();
  const make = (id: string, spaceId: string, projectType = 'thirdpartyapp') =>
    projects.create(ada, { id, title: id, projectType, drawingType: '', spaceId });
  for (const id of ['one', 'two', 'old']) await make(id, 's');
  await make('elsewhere', 'default');
  // The statement needs a value for its placeholder; 1 makes the added condition true and leaves
  // the choice to the id.
  await service.changeRights("UPDATE projects SET createDate = 1 WHERE id = 'old' AND ?", 1);
  const [sender, member] = await Promise.all([connect(ada), connect(grace)]);
  const announce = (...ids: string[]) =>
    sender.send({ cmd: 'atelion_addthirdpartyapp', space: { id: 's' }, projects: ids.map((id) => ({ id })) });
  expect(await announce('one', 'two', 'one', 'old', 'elsewhere', 'p', 'unknown')).toEqual({});
  const heard = await member.hears();
  expect(heard.map((notice) => notice.projects)).toMatchObject([
    [
      { id: 'one', spaceId: 's', permissionType: 'Reviewer' },
      { id: 'two', title: 'two' },
    ],
  ]);
  // The match above compares only some of the fields, and this states the number once more: the
  // repeated "one" must not appear twice.
  expect(heard[0]?.projects).toHaveLength(2);
  // The same two are refused the second time, since they have been announced. So is a list in
  // which nothing may be announced, and an empty one.
  for (const ids of [['one', 'two'], ['p'], []]) expect(await announce(...ids)).toHaveProperty('refused');
  expect(await member.hears()).toEqual([]);
});

// Two entries are written with the label "New page", one about page "a" and one about a page the
// project does not have. After "a" is renamed, its entry shows "Checkout", while the other keeps
// the label it was stored with.
test('the activity calls a page as it is called now, and finds it by that', async () => {
  const { ada, projects } = await start();
  await projects.savePage(ada, { projectid: 'p', eid: 'a', name: 'New page', data: '<component type="Page"></component>' });
  const entry = { type: 'page', label: 'New page', action: true, projectid: 'p', spaceid: 's' };
  for (const eid of ['a', 'gone']) await projects.addActivity(ada, { ...entry, id: eid, operation: `new--__--${eid}` }, false);
  await projects.saveNew(ada, { id: 'p', data: '<qzproject><page eid="a" pageName="Checkout"></page></qzproject>' });
  const labels = async (search: string) =>
    (await projects.listSpaceActivity(ada, 's', 's', 30, 0, search, 'page')).map(({ label }) => label);
  // The newest entry comes first. The search has to go by the present name, whatever its case:
  // "checkout" finds an entry that was stored as "New page".
  expect([await labels(''), await labels('checkout')]).toEqual([['New page', 'Checkout'], ['Checkout']]);
});

// A page's present name may be shown only to those who can still reach its project. Eve is an
// Editor of "s" but not of "board", where the project goes, and so sees the stored label from then
// on.
test('the activity tells nobody how a page is called that has gone elsewhere, and a Reviewer only what they may see', async () => {
  const { service, ada, grace, eve, spaces, members, projects } = await start();
  await members.addCollaborator(ada, 's', eve.username, 'Editor');
  await projects.savePage(ada, { projectid: 'p', eid: 'a', name: 'Team', data: '' });
  const entry = { type: 'page', label: 'Team', action: true, projectid: 'p', spaceid: 's', operation: 'new--__--a' };
  await projects.addActivity(ada, { ...entry, id: 'made' }, false);
  const feedOf = async (user: UserRecord, space = 's', search = '') =>
    (await projects.listSpaceActivity(user, '', space, 30, 0, search, 'all')).map(({ label }) => label);
  expect([await feedOf(eve), await feedOf(grace)]).toEqual([['Team'], []]);
  await members.updateCollaborator(ada, 's', grace.username, 'Reviewer', { canViewLog: true });
  expect(await feedOf(grace)).toEqual(['Team']);

  await spaces.create(ada.company, { id: 'board', title: 'Board' }, ada);
  await spaces.updateProjectSpaceID(ada, 'p', 'board', '', '', '', '', '');
  await projects.savePage(ada, { projectid: 'p', eid: 'a', name: 'Who has to go', data: '' });
  // Eve's search for "go" must find nothing either, or the result would betray the new name. Ada
  // can reach both workspaces and sees it.
  expect([await feedOf(eve), await feedOf(eve, 's', 'go'), await feedOf(ada)]).toEqual([['Team'], [], ['Who has to go']]);

  // The same holds outside of workspaces.
  await projects.create(ada, { id: 'alone', title: 'Alone', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.addActivity(ada, { ...entry, id: 'other', label: 'Mine', projectid: 'alone', spaceid: 'default' }, false);
  await projects.addCollaborator(ada, 'alone', eve.username, 'Reviewer');
  expect([await feedOf(eve, 'default'), await feedOf(ada, 'default')]).toEqual([[], ['Mine']]);
  // Sets the role directly in the table, so that nothing but the role differs between the two
  // readings: a Reviewer sees no entry, an Editor does.
  await service.changeRights("UPDATE projectMembers SET type = 'Editor' WHERE userid = ?", eve.username);
  expect(await feedOf(eve, 'default')).toEqual(['Mine']);
});

// Grace hears of the renaming in both rounds. What depends on the right to see the feed is only
// the activity that comes with the notice, whose label is missing in the first round.
test('a Reviewer hears of an activity as it happens only where they may see the feed', async () => {
  const { ada, grace, eve, members, connect } = await start();
  await members.addCollaborator(ada, 's', eve.username, 'Editor');
  const [sender, reviewer, editor] = await Promise.all([connect(ada), connect(grace), connect(eve)]);
  const activity = { id: 'e', type: 'project', operation: 'renamed', label: 'Plan', action: true, projectid: 'p', spaceid: 's' };
  const heard = async () => {
    await sender.send({ cmd: 'atelionproject_rename', project: { id: 'p' }, activity });
    const notices = [...(await reviewer.hears()), ...(await editor.hears())];
    return notices.map((notice) => [notice.cmd, notice.activity?.label]);
  };
  const told = ['atelionproject_rename', 'Plan'];
  expect(await heard()).toEqual([['atelionproject_rename', undefined], told]);
  await members.updateCollaborator(ada, 's', grace.username, 'Reviewer', { canViewLog: true });
  expect(await heard()).toEqual([told, told]);
});

// The link is stored first, because the notice carries only the id of the project and the
// receivers get its settings from the service. Grace is still a member when Ada tells of their
// removal from the team, and hears both notices, the one for the workspace and the one for the
// project.
test('members hear what the visitors of a link may do, and that a contact of the team is gone, be it a member', async () => {
  const { ada, grace, projects, connect } = await start();
  const [sender, member] = await Promise.all([connect(ada), connect(grace)]);
  const link = { slug: 'our-plan', urlview: 'page', key: '', enableExport: true, enableComments: false, enableDocs: true };
  await projects.savePublicLink(ada, 'p', link);
  await sender.send({ cmd: 'atelionproject_share', project: { id: 'p' } });
  await sender.send({ cmd: 'atelion_removeteammember', space: { id: 's' }, userObj: { userid: grace.username } });
  await sender.send({
    cmd: 'atelion_removeteammember',
    space: { id: 'default' },
    project: { id: 'p' },
    userObj: { userid: grace.username },
  });
  const gone = { cmd: 'atelion_removeteammember', userObj: { userid: grace.username } };
  expect(await member.hears()).toMatchObject([{ project: { share: true, enableExport: true, enableComments: false } }, gone, gone]);
});

// Grace's window stays connected after leaving. It may still report the departure, since that has
// happened and concerns Grace alone, but the renaming that follows must not reach it. The owner
// cannot leave at all.
test('who has left can say so, and hears nothing afterwards', async () => {
  const { ada, grace, members, connect } = await start();
  const [owner, left] = await Promise.all([connect(ada), connect(grace)]);
  await members.removeAccessCollaborator(grace, 's', '');
  await left.send({ cmd: 'atelion_removecollaborator', space: { id: 's' }, userObj: { userid: grace.username }, logcmd: 'SPACE-LEFT' });
  expect(await owner.hears()).toMatchObject([{ message: 'Left the space “Research”' }]);
  await owner.send({ cmd: 'atelion_rename', space: { id: 's' } });
  expect(await left.hears()).toEqual([]);
  await expect(members.removeAccessCollaborator(ada, 's', '')).rejects.toThrow('cannot leave');
});

// Goes through the whole life of the trash: nothing can be deleted for good that is not in it,
// restoring brings a workspace back with its project, and deleting a copy leaves the files of the
// original alone.
test('the trash hides, restores, and deletes with the files, by itself after 30 days', async () => {
  const { service, ada, grace, spaces, projects, listing, hasFile } = await start();
  const sees = async (user: UserRecord) => {
    const { spaces, recentProjects } = await listing(user);
    return [...spaces.filter(({ builtIn }) => !builtIn), ...recentProjects].map(({ id }) => id);
  };
  await expect(projects.deleteProjectOnly(ada, '', 'p', 's')).rejects.toThrow('not in your trash');
  await expect(spaces.deleteSpacefromTrash(ada, 's', '')).rejects.toThrow('not in the trash');
  await spaces.deleteAtelion(ada, 's', '');
  // The owner still finds the workspace listed while it is in the trash, but not its project;
  // Grace sees neither.
  expect([await sees(ada), await sees(grace)]).toEqual([['s'], []]);
  await spaces.restoreSpaceFromTrash(ada, 's', '');
  expect(await sees(grace)).toEqual(['s', 'p']);

  await projects.duplicate(ada, '', { id: 'p' }, 'copy');
  await projects.moveToTrashCan(ada, '', 'copy');
  expect([await spaces.getDesignProjectTrashList(ada), await spaces.getDesignProjectTrashList(grace)]).toMatchObject([
    [{ id: 'copy' }],
    [],
  ]);
  expect(hasFile(ada, 'copy')).toBe(true);
  await projects.deleteProjectOnly(ada, '', 'copy', 's');
  expect([hasFile(ada, 'copy'), hasFile(ada)]).toEqual([false, true]);

  // The two cases lie on either side of the 30 days: with 29 the files and the entry in the trash
  // must survive the restart, with 31 both must be gone.
  for (const [days, isKept] of [
    [29, true],
    [31, false],
  ] as const) {
    const { database } = service.inside;
    const today = Math.floor(Date.now() / 86_400_000);
    // Writes one row for each of the days, today included, so 29 gives today back to 28 days ago.
    // The second round meets rows of the first, hence the IGNORE.
    for (let ago = 0; ago < days; ago++) database.run('INSERT OR IGNORE INTO serviceDays (day) VALUES (?)', today - ago);
    // This is also what puts the restored workspace back into the trash, with a date that lies the
    // given number of days in the past.
    await service.changeRights('UPDATE spaces SET deletedon = ?', Date.now() - days * 86_400_000);
    await service.restart();
    expect([hasFile(ada), (await spaces.getAtelionTrashList(ada)).length > 0]).toEqual([isKept, isKept]);
  }
});

// The same save is tried twice, so only the lock can explain why the first fails and the second
// passes.
test('a locked project cannot be changed until it is unlocked', async () => {
  const { ada, projects } = await start();
  const save = () => projects.savePage(ada, { eid: 'a', projectid: 'p', name: 'A', data: '<page/>' });
  await projects.updateReadonlyProject(ada, { id: 'p' });
  await expect(save()).rejects.toThrow('locked');
  await projects.restoreReadonlyProject(ada, { id: 'p' });
  await save();
});

// The answers are plain strings: an address without an account, an account outside the team, and
// success with the company of the new owner. Only Grace was added to the team, so Eve is turned
// down.
test('a workspace that is handed over takes its projects and files along', async () => {
  const { service, ada, grace, eve, spaces, projects, listing, hasFile } = await start();
  service.addToTeam(ada, grace);
  const handTo = (email: string) => spaces.changeOwner(ada, { id: 's' }, email);
  expect([await handTo('nobody@example.com'), await handTo(eve.username)]).toEqual(['notexists', 'notaccepted']);
  expect(await handTo(grace.username)).toBe(`newclientid_${grace.company}`);
  expect((await listing(grace)).recentProjects).toMatchObject([{ company: grace.company, permissionType: 'Owner' }]);
  // Files lie under the company of the owner, so they have to move along with the records;
  // otherwise the project would reach Grace without its images.
  expect([hasFile(ada), hasFile(grace)]).toEqual([false, true]);
  await expect(projects.rename(ada, '', { id: 'p', title: 'Mine' })).rejects.toThrow('no access');
});
