/*
 * Checks pageForVisitors, which turns the text of a page into what a visitor may read, without
 * starting a service. The tests cover pinned threads, private words and addresses inside saved
 * properties, and the time taken by very long or broken markup. Inputs are made with the same
 * writers that the contract offers for saved properties, so encoding is tested along with content.
 */
import { expect, test } from 'vitest';
import { decodeMarkup } from '#contract/markup.ts';
import { emptySession, participantKey, type SessionItem, storedSession } from '#contract/powerups/code-session/record.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { writeProperty } from '#contract/saved-property.ts';
import { pageForVisitors } from './for-visitors.ts';

const component = (type: string, cid: string, name: string, list: string) => {
  // The message holds an end tag and quotes. They must stay encoded in the property, because a
  // thread is cut at the first end tag after its start.
  const entries = [{ id: 'x', username: 'grace@example.com', firstName: 'Grace', message: '</component> > "' }];
  const json = writeProperty(name, JSON.stringify({ cid, [list]: entries }));
  return `<component type="${type}" eid="${cid}" cid="${cid}" x="1"><settings>${json}</settings></component>`;
};

test('visitors get no comments of the team unless the link allows them, and never who has reacted', () => {
  // Renamed, so that any "Grace" left in the result must come from the comment or the reaction.
  const note = component('QZ_PostIt', 'note', 'text', 'words').replace('Grace', 'Plan');
  const comment = component('QZ_CommentComp', 'pin', 'commentJson', 'comments');
  const reaction = component('QZ_ReactionComp', 'thumb', 'reactionJson', 'reactions');
  // The second comment is last, so the closing tags of the page follow it in the same part and
  // must survive its removal.
  const page = `<component type="Page"><children>${comment}${note}${reaction}${comment}</children></component>`;
  const shown = pageForVisitors({ enableComments: false }, page);
  expect(shown.startsWith(`<component type="Page"><children>${note}<component type="QZ_ReactionComp"`)).toBe(true);
  // The page, the note and the reaction; both copies of the comment are gone.
  expect(shown.match(/<component/g)).toHaveLength(3);
  expect(shown).not.toContain('Grace');
  expect(shown.match(/reactionJson.*?&quot;id&quot;:&quot;x&quot;/)).not.toBeNull();
  expect(pageForVisitors({ enableComments: true }, page)).toContain(comment);
});

test('visitors read neither what the team says on its cards nor anybody’s address', () => {
  const ada = 'ada@example.com';
  const card = {
    id: 'offer',
    title: 'Write to hello@client.example',
    assignees: [{ name: 'Ada', email: ada, id: ada }],
    comments: [{ id: 'one', text: 'Never pays', author: 'Ada', authorEmail: ada }],
  };
  // The type of a column decides how its cells are read: a person becomes "ada", votes lose their
  // addresses, and plain text keeps the one it holds.
  const cols = [
    { id: 'who', name: 'Who', type: 'person' },
    { id: 'votes', name: 'Votes', type: 'votes' },
    { id: 'to', name: 'To', type: 'text' },
  ];
  const host = { key: participantKey(ada), name: 'Ada', color: '#123456' };
  const ask = { k: 'ask', tool: 'Edit', description: 'Never pays', state: 'allowed', by: 'Ada' } as const;
  const asked = { questions: [{ question: 'Which colour?' }] };
  const items: SessionItem[] = [
    { id: '1', k: 'prompt', by: host, text: 'Add a button' },
    { id: '2', k: 'tool', toolId: 't', name: 'Read', summary: '/home/ada/never pays.ts', ok: true },
    { ...ask, id: '3', reqId: 'r', kind: 'permission', summary: '/home/ada/never pays.ts', input: { file: 'never pays' } },
    { ...ask, id: '4', reqId: 's', kind: 'question', summary: '', description: '', input: asked, answers: { colour: 'Teal' } },
  ];
  // Nearly every property hides an address or the words "never pays" in a place of its own, beside
  // content that has to remain.
  const properties = {
    kanbanData: encodeDocument({ columns: [{ id: 'todo', cards: [card] }] }),
    storyboardData: encodeDocument({ scenes: [{ frames: [card] }] }),
    tableData: JSON.stringify({
      cols,
      rows: [{ id: 'row', cells: { who: ada, votes: [ada, 'g@example.com'], to: 'hello@client.example' } }],
    }),
    votesJson: JSON.stringify({ cake: [ada, 'g@example.com'], tea: [ada] }),
    spinsJson: JSON.stringify({ 0: [{ userId: ada, userName: 'Ada', timestamp: 1 }] }),
    ideasJson: JSON.stringify({ ideas: [{ id: 'cake', text: 'Cake \ud800', submitterId: ada, submitterName: 'Ada' }] }),
    historyJson: JSON.stringify([{ prompt: 'An offer for who never pays', userId: ada }]),
    ownerUserId: ada,
    systemPrompt: 'You know who never pays',
    sessionData: storedSession({ ...emptySession(), status: 'idle', host, items, claudeSessionId: 'never pays' }),
  };
  const page = Object.entries(properties).map(([name, value]) => writeProperty(name, value));
  // Undoes both markup and percent encoding, so that nothing private passes unnoticed in encoded
  // form.
  const read = decodeURIComponent(decodeMarkup(pageForVisitors({ enableComments: true }, page.join(''))));
  expect(read).not.toMatch(/@example|[Nn]ever pays/);
  expect(read).not.toContain(host.key);
  // Voters become numbers that hold across the options: the first is "0" under both cake and tea,
  // the second "1".
  for (const kept of [
    'Add a button',
    '"name":"Read"',
    'Which colour?',
    'Teal',
    '"hello@client.example"',
    'Write to hello@client',
    '"who":"ada"',
    '"cake":["0","1"],"tea":["0"]',
    'Cake \\ud800',
  ])
    expect(read).toContain(kept);
});

test('a page that was written to be slow is read once', () => {
  const start = process.cpuUsage();
  // Beginnings of tags that never end properly. Repeated 200,000 times, they would take quadratic
  // time if each start were searched to the end of the text.
  const unfinished = [
    '<component<d',
    '<component type="QZ_CommentComp" ',
    '<property<p',
    '<property name="reactionJson"',
    '<property name="kanbanData">{',
    '<property ',
  ];
  for (const part of unfinished) pageForVisitors({ enableComments: false }, part.repeat(200_000));
  // Not by the clock: other programs may be at work.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(5000);
  // The same list, plain and percent-encoded. The closing 0 follows the last comma, so the JSON is
  // valid and is dropped for its size alone, leaving an empty property.
  for (const value of ['{},', '%7B%7D%2C']) {
    const page = `<property name="kanbanData">{"cards":[${value.repeat(1_100_000)}0]}</property>`;
    expect(pageForVisitors({ enableComments: false }, page)).toBe('<property name="kanbanData"></property>');
  }
  // Each text costs at least 10 values however short it is, so 110,000 of them pass the limit:
  // early ones are still read, the last comes out empty.
  const texts = pageForVisitors({ enableComments: false }, '<property name="reactionJson">{}</property>'.repeat(110_000));
  expect([texts.includes('{}'), texts.endsWith('"reactionJson"></property>')]).toEqual([true, true]);
});
