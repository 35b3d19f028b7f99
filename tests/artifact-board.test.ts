/*
 * Runs an artifact whose buttons call the board's functions and follows the effects in two
 * windows: Ada, who made it, and Grace, who edits the same project. Each button writes its name
 * and then the result or error message into one paragraph, which the test polls. Between calls the
 * test answers the permission questions, and screenshots are taken along the way. The steps share
 * one board and the permissions granted so far, so moving a step can change which questions
 * appear.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { insideArtifact } from './harness/inside-artifact.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * The row starts at 270, below the artifact, which ends at 40 + 210 = 250, so the notes stay free
 * to be clicked.
 */
const item = (type: string, id: string, x: number, text: string) =>
  `<component type="${type}" eid="${id}" cid="${id}" x="${x}" y="270" w="160" h="120"><settings><property name="text" type="String">${text}</property></settings></component>`;

const board = [
  '<component type="QZ_Artifact_ID" eid="a" cid="a" x="40" y="40" w="420" h="210"><settings></settings></component>',
  item('QZ_Note2', 'note', 60, 'Call Lin'),
  item('QZ_Note2', 'other', 260, 'Buy tea'),
];

/** A button for each call; the last line says what came of it. */
const helper = `<!doctype html><html><head><title>Helper</title></head><body><p></p><img width="40"><script>
const { board } = quazel;
const calls = {
  Note: () => board.create({ type: 'sticky_note', text: 'Made here' }),
  Read: () => board.selection(),
  Pick: () => board.pick({ kinds: ['sticky_note'], edit: true, multiple: true }).then(({ items }) => board.update({ items: items.map(({ cid }, at) => ({ cid, text: 'Number ' + at })) })),
  Say: () => board.chat({ text: 'Hello <all>' }),
  Comment: () => board.comment({ cid: 'note', text: 'Well <b>done</b>' }).then(() => board.comments({ cid: 'note' })),
  Draw: async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 80, height: 40 });
    canvas.getContext('2d').fillRect(0, 0, 80, 40);
    const { url } = await board.upload({ base64: canvas.toDataURL(), name: 'A: drawing!' });
    document.querySelector('img').src = url;
    return board.create({ type: 'image', image: url, width: 200 });
  },
  Photo: async () => { document.querySelector('img').src = (await board.render({ cid: 'note' })).url; return 'rendered'; },
};
for (const [name, call] of Object.entries(calls)) {
  const button = document.createElement('button');
  button.textContent = name;
  button.onclick = async () => {
    document.querySelector('p').textContent = name + ': …';
    document.querySelector('p').textContent = name + ': ' + JSON.stringify(await call().catch((error) => error.message));
  };
  document.body.append(button);
}
</script></body></html>`;

const inside = (window: Page) => insideArtifact(window);

test('an artifact works on the board in the name of its user, as far as that user allows it', async () => {
  // Returns the helper page whatever the prompt says, so the text typed further down does not
  // influence the artifact.
  const model = await shareModel(() => helper);
  const app = await shareApplication({ settings: { QZ_AI: model.url } });
  const { editor: ada, user, project } = await openProject(app, board, 'mindcove');
  const service = await app.service();
  const member = await service.signUp('grace@example.com');
  // Grace has to be a collaborator before her editor opens the project.
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, member.username, 'Editor');
  // The second application is pointed at the service of the first. That is what makes both windows
  // show the same project.
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const grace = await openEditor(second, { ...member, firstName: 'Grace' }, project, 'mindcove-editorview');
  await ada.locator('#a').getByRole('button', { name: 'Make one with AI' }).click();
  await typeInField(ada, 'a helper');
  await ada.keyboard.press('Enter');
  await inside(ada).getByRole('button', { name: 'Note' }).waitFor();
  // While a call is pending the paragraph reads "Note: …", so a poll keeps waiting until that call
  // has settled.
  const said = () => inside(ada).locator('p').textContent();
  const press = (name: string) => inside(ada).getByRole('button', { name }).click();
  const allow = () => ada.getByRole('button', { name: 'Allow' }).click();

  // The note is selected before the artifact is entered, because Read reports the selection and is
  // expected to return this note's text.
  await ada.locator('#note').click();
  await ada.locator('#a').dblclick();
  await press('Read');
  await ada.getByText('Helper wants to see what you select on this board.').waitFor();
  await photograph(ada, 'question');
  await allow();
  await expect.poll(said).toContain('"text":"Call Lin"');

  await press('Note');
  await allow();
  // The answer shows what the artifact was told, and Grace's window shows that the note really
  // reached the shared board.
  await expect.poll(said).toContain('"own":true');
  await grace.getByText('Made here').waitFor();

  await press('Comment');
  await allow();
  // The comment was sent with bold tags around "done". The angle brackets are gone and the letters
  // between them stay, which leaves "bdone/b".
  await expect.poll(said).toContain('"text":"Well bdone/b"');

  // No permission question is answered here: the user picks the notes and confirms with Done. The
  // helper numbers the returned items from 0, so two notes become "Number 0" and "Number 1".
  await press('Pick');
  await ada.getByRole('button', { name: 'Done' }).waitFor();
  await photograph(ada, 'pick');
  await ada.locator('#note').click();
  await ada.locator('#other').click();
  await photograph(ada, 'picked');
  await ada.getByRole('button', { name: 'Done' }).click();
  await expect.poll(said).toContain('"text":"Number 1"');
  await grace.getByText('Number 0').waitFor();

  // Picking took place on the board outside the artifact, so it is entered again before its
  // buttons are used.
  await ada.locator('#a').dblclick();
  await press('Draw');
  await allow();
  // The canvas measures 80 by 40 and only a width of 200 is given. The height follows from the
  // proportions: 200 × 40 / 80 = 100.
  await expect.poll(said).toMatch(/"width":200,"height":100/);
  await photograph(ada, 'drawn');
  await press('Photo');
  await expect.poll(said).toBe('Photo: "rendered"');
  await photograph(ada, 'rendered');

  await press('Say');
  await allow();
  await expect.poll(said).toBe('Say: {"ok":true}');
  await photograph(ada, 'said');
  // Unlike in the comment, the angle brackets survive in the chat and are shown as text.
  await grace.getByText('Hello <all>').first().waitFor();

  // What Ada allows counts for her alone, and until she takes it back.
  await grace.locator('#a').dblclick();
  await inside(grace).getByRole('button', { name: 'Say' }).click();
  await grace.getByText('Helper wants to write to the team chat in your name.').waitFor();
  // Declining rejects the call. The helper catches the error and prints its message, which is how
  // "not-allowed" comes to stand in the paragraph.
  await grace.getByRole('button', { name: 'Not now' }).click();
  await expect.poll(() => inside(grace).locator('p').textContent()).toBe('Say: "not-allowed"');
  await ada.getByRole('button', { name: 'Artifact menu' }).click();
  await photograph(ada, 'menu');
  // The entry is ticked since Ada allowed it earlier. Clicking it withdraws the permission, so the
  // next Say has to ask again.
  await ada.getByRole('menuitemcheckbox', { name: 'May write to the team chat in your name' }).click();
  await press('Say');
  await ada.getByText('Helper wants to write to the team chat in your name.').waitFor();
  // Closing the question with Escape counts as a refusal, just like the button.
  await ada.keyboard.press('Escape');
  await expect.poll(said).toBe('Say: "not-allowed"');
});
