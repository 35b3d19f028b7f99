/*
 * Runs a real test service and drives it through its managers, as two users who share no project.
 * The first test pastes a thread with a recording between projects and asks after each step what
 * can be heard and which entries count as forged. The second asks on which page a pin stands while
 * edits arrive. Both tests use the same service and users, and within each the steps build on one
 * another, so their order matters.
 */
import { afterAll, expect, test } from 'vitest';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { resolutionId } from '#contract/records/PinEntry.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { writeProperty } from '#contract/saved-property.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const [ada, stranger] = [await service.signUp('ada@example.com'), await service.signUp('stranger@example.com')];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const feedback = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager');
const store = service.manager<QZ_WireframeStoreManager>('QZ_WireframeStoreManager');

test('a thread that is pasted into another project can be heard there, also once its own is gone, and its authors stand', async () => {
  // The stranger owns a project too, so a paste there passes the check for an editor and tests
  // what the stranger may read.
  for (const [user, id] of [
    [ada, 'from'],
    [ada, 'to'],
    [stranger, 'foreign'],
  ] as const)
    await projects.create(user, { id, title: id, projectType: 'uidrawing', drawingType: 'mindcove' });
  // Serves as the parameters of the upload and, with another projectid, as the query for hearing
  // it.
  const recording = { projectid: 'from', pageid: 'board', cid: 'pin', commentid: 'spoken', type: 'audio' };
  await service.upload(ada, 'media-upload', recording, Buffer.from('RIFF\0\0\0\0WAVEfmt ', 'latin1'));
  const spoken = await feedback.addPinEntry(ada, 'from', { id: 'spoken', message: '', duration: 2 });
  // Pasted from a terminal, with a character that no XML may hold.
  const reply = await feedback.addPinEntry(ada, 'from', { id: 'reply', message: 'Yes\u001b' });
  // The time comes from the service's answer, since the resolution built below has to agree with
  // the stored one to pass as genuine.
  const createDate = new Date(await feedback.resolvePin(ada, 'from', 'pin', true)).toISOString();
  const resolution = { id: resolutionId('pin'), username: ada.username, firstName: ada.firstName, createDate };
  const json = writeProperty('commentJson', JSON.stringify({ cid: 'pin', comments: [spoken, reply] }));
  const copy = `<mindcovecopy cut="true"><component type="QZ_AudioCommentComp" cid="pin"><settings>${json}</settings></component></mindcovecopy>`;

  // What a user meets in a project: whether the recording can be fetched, and which of the three
  // entries the service does not vouch for. Without a url, heard stays undefined, which toEqual
  // treats like a missing key.
  const stateIn = async (user: UserRecord, projectid: string) => {
    const query = new URLSearchParams({ ...recording, projectid });
    const { url } = await (await fetch(`${service.url}media-url?${query}`, { headers: proofOf(user) })).json();
    const heard = url && (await fetch(`${service.url}${url}`, { headers: proofOf(user) })).ok;
    return { heard, forged: await feedback.findForgedEntries(user, projectid, [{ ...spoken }, { ...reply }, resolution]) };
  };
  // Rows are looked up only in projects visible to the caller, so the stranger's copy finds no
  // recording, though it names the right ids.
  expect((await store.loadCopiedComponents(stranger, copy, null)).recordings).toBeUndefined();
  await store.loadCopiedComponents(stranger, copy, { id: 'foreign' });
  expect(await stateIn(stranger, 'foreign')).toEqual({ forged: ['spoken', 'reply', resolution.id] });
  // Twice, as the second paste meets rows that exist already: a conflict changes nothing unless a
  // resolution has a later createDate.
  for (const _ of 'ab') await store.loadCopiedComponents(ada, copy, { id: 'to' });
  // Takes away the files of the source, so what is heard next must be the copy made in the other
  // project.
  service.inside.files.deleteFolder(`app/lattico/company/${ada.company}/projects/from`);
  expect(await stateIn(ada, 'to')).toEqual({ heard: true, forged: [] });

  // It comes back, resolved anew.
  resolution.createDate = new Date(await feedback.resolvePin(ada, 'to', 'pin', true)).toISOString();
  // The project it came from still holds the earlier resolution, so the new one counts as forged
  // there until the thread is pasted back.
  expect((await stateIn(ada, 'from')).forged).toEqual([resolution.id]);
  await store.loadCopiedComponents(ada, copy, { id: 'from' });
  expect((await stateIn(ada, 'from')).forged).toEqual([]);
});

test('the service knows on which page a thread stands, by what was saved and done since, also while the edit that cut it is on its way', async () => {
  await projects.create(ada, { id: 'plan', title: 'Plan', projectType: 'uidrawing', drawingType: 'mindcove' });
  const pin = '<component type="QZ_CommentComp" eid="e" cid="pin" x="1"><settings></settings></component>';
  const save = (eid: string, data: string) => projects.savePage(ada, { projectid: 'plan', eid, name: eid, data } as never);
  await save('first', `<component type="Page"><children>${pin}</children></component>`);
  await save('second', '<component type="Page"><children></children></component>');
  // The writer ends in the same window name that cutAs gives, and the numbers count up from 1, so
  // cutAs(1) means the first change sent below.
  const [writer, sent] = [`${ada.username}/window`, { number: 0 }];
  const change = (document: string, changeobj: object) =>
    service.inside.edits.append('plan', {
      ...{ cmd: 'changesync', pageid: document, changeobj, document, writer },
      number: ++sent.number,
    } as never);
  const cutAs = (number: number) => ({ document: 'first', window: 'window', number });
  const standing = (pages: string[], cut: ReturnType<typeof cutAs> | null = null) =>
    feedback.findStandingPins(ada, 'plan', pages, ['pin', 'other'], cut);
  // Nothing has been edited yet. The pin stands on its saved page, but not once a cut numbered 1
  // is announced, even though that edit has not arrived.
  expect([await standing(['first', 'second']), await standing(['second']), await standing(['first'], cutAs(1))]).toEqual([['pin'], [], []]);
  change('first', { type: 'removeComponents', cids: ['pin'] });
  expect(await standing(['first', 'second'], cutAs(1))).toEqual([]);
  // An undo carries the pin's XML inside a JSON text, nested in lists and objects, which have to
  // be walked to find it.
  const back = { type: 'undoChange', components: JSON.stringify([{ componentQueue: [{ componentXML: pin }] }]), currentGroupEdit: null };
  change('first', back);
  // The undo is number 2 and so comes after the cut that is still named: the pin stands again.
  expect(await standing(['first', 'second'], cutAs(1))).toEqual(['pin']);
  // Edits are replayed over the saved text in order: number 3 removes the pin here, and number 4
  // puts it on the second page, whose saved text never had it.
  change('first', { type: 'removeComponents', cids: ['pin'] });
  change('second', back);
  expect([await standing(['first'], cutAs(1)), await standing(['second'], cutAs(1))]).toEqual([[], ['pin']]);
  await expect(feedback.findStandingPins(stranger, 'plan', ['first'], ['pin'], null)).rejects.toThrow();
});
