// An agent that a command starts: it reads its prompt and does as the words in it say. Plainly a fixture.
import { readFile } from 'node:fs/promises';
import { text } from 'node:stream/consumers';
import { Client, StreamableHTTPClientTransport } from '@modelcontextprotocol/client';

/**
 * Reads to the end of the input, so whoever starts this must close it before any answer comes.
 */
const prompt = await text(process.stdin);

if (prompt.includes('Answer with JSON of this schema')) {
  /** @param {string[]} texts */
  const change = (texts) => ({ title: null, changes: texts.map((text, index) => ({ do: 'write', line: index + 1, text })) });
  const page = [
    '<script type="application/json" id="data">{"names":"Grace"}</script>',
    "<title>Names</title><p></p><script>shared.onState(({ names }) => { document.querySelector('p').textContent = 'By my agent: ' + names; });</script>",
  ];
  const changes = prompt.includes('small applications') ? change(page) : change(['[ ] Lamp']);
  const written = { title: 'To pack', items: ['Tent', 'Stove'] };
  // The schema within the prompt picks the answer. One that allows "refuse" gets changes, even if
  // it has a title too; one whose properties begin with a title gets the list; any other gets no
  // questions.
  const answer = prompt.includes('"const":"refuse"') ? changes : prompt.includes('"properties":{"title"') ? written : { questions: [] };
  console.log(`Here it is:\n\`\`\`json\n${JSON.stringify(answer)}\n\`\`\``);
} else {
  const client = new Client({ name: 'scripted', version: '1' });
  await client.connect(new StreamableHTTPClientTransport(new URL(process.env.QZ_BOARD_TOOLS ?? '')));
  /** A board may take its time, on a busy machine or until its user has chosen. */
  const patient = { timeout: 600_000 };
  // Only what follows the last mark counts, so instructions before it set nothing off. Without the
  // mark it is the whole prompt.
  const asked = prompt.split('The user says:').at(-1) ?? '';
  const picture = /are in these files: (\S+)/.exec(asked)?.[1];
  if (picture) {
    console.log(`The picture has ${(await readFile(picture)).length} bytes.`);
    process.exit();
  }
  // `Use plan_board: {"title":"A"}!` calls plan_board with the title A. The braces must hold valid
  // JSON on one line and end with an exclamation mark.
  const [, name, given = ''] = /Use (\w+): (\{.*\})!/.exec(asked) ?? [];
  if (name) {
    const { content } = await client.callTool({ name, arguments: JSON.parse(given) }, patient);
    console.log(`${name} says: ${/** @type {{ text: string }[]} */ (content)[0]?.text}`);
    // Ends the process although the client is still connected, and keeps the cases below from
    // running too.
    process.exit();
  }
  if (/Write a document/.test(asked)) {
    const markdown = '# Bees\n\n![A bee](prompt::"a bee on a flower")\n\nThey fly.';
    const { content } = await client.callTool({ name: 'render_document', arguments: { title: 'Bees', markdown } }, patient);
    console.log(`Written. ${JSON.stringify(content)}`);
    process.exit();
  }
  // Goes out before the call, so a reader has a first piece of the answer while the board still
  // works.
  process.stdout.write('I plan it first.');
  const items = ['Tent', 'Food', 'Maps'].map((title) => ({ kind: 'checklist', title, brief: `A checklist about ${title}` }));
  const { content } = await client.callTool({ name: 'plan_board', arguments: { title: 'Camping', items } }, patient);
  const [said] = /** @type {{ text: string }[]} */ (content);
  process.stdout.write(`\n\nThe board says: ${said?.text}`);
  await client.close();
}
