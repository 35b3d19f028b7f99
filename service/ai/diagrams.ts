import { formWanted } from '../../contract/ai/board.ts';
import { type Diagram, type DiagramKind, readDiagram } from '../../contract/diagram.ts';
import type { Asking } from './Requests.ts';

/**
 * What a window reads. Nodes that were there before keep their keys: those of the same name, and then those that have only been renamed.
 * So whatever the user has made of them stays.
 */
export function diagramReply(diagram: Diagram, present?: unknown): Record<string, unknown> {
  if (!present) return { generateddiagram: JSON.stringify(diagram) };
  const before = readDiagram(present);
  const left = [...before.nodeDataArray];
  const keys = new Map<string, string>();
  const take = (key: string, isSame: (node: Diagram['nodeDataArray'][number]) => boolean) => {
    const index = keys.has(key) ? -1 : left.findIndex(isSame);
    const [node] = index < 0 ? [] : left.splice(index, 1);
    if (node) keys.set(key, node.key);
  };
  for (const { key, text, isGroup } of diagram.nodeDataArray) take(key, (node) => node.text === text && node.isGroup === isGroup);
  // The steps of a flow chart have the numbers that they were shown with.
  for (const { key } of diagram.nodeDataArray) take(key, (node) => String(before.nodeDataArray.indexOf(node) + 1) === key);
  const keyOf = (key: string) => keys.get(key) ?? `new ${key}`;
  return {
    generateddiagram: JSON.stringify({
      ...diagram,
      nodeDataArray: diagram.nodeDataArray.map(({ group, ...node }) => ({
        ...{ ...node, key: keyOf(node.key) },
        ...(group && { group: keyOf(group) }),
      })),
      linkDataArray: diagram.linkDataArray.map((link) => ({ ...link, from: keyOf(link.from), to: keyOf(link.to) })),
    }),
  };
}

type Form = DiagramKind | 'board' | 'screen';

const named: readonly (readonly [Form, RegExp])[] = [
  ['sequence', /\bsequence\b/i],
  ['dbdiagram', /\b(databases?|schema|er diagram|entity)\b/i],
  ['cloudarchitecture', /\b(architecture|infrastructure|aws|azure|google cloud|gcp|kubernetes|cluster)\b/i],
  ['flow', /\b(flow ?charts?|process|workflow|steps|diagram)\b/i],
  ['screen', /\b(screen|wireframe|page|form|app|dashboard|website|sketchy)\b/i],
  ['board', /\b(notes?|stickies|brainstorm\w*|ideas|retro\w*)\b/i],
];
const forms = {
  steps: 'flow',
  cloud: 'cloudarchitecture',
  database: 'dbdiagram',
  messages: 'sequence',
  notes: 'board',
  screen: 'screen',
} as const;

/** The form that fits the words. Where they do not name it, a first, tiny request asks the model. */
export async function formFor(words: string, { model, data, signal }: Asking, isDiagram = false): Promise<Form> {
  const isOffered = (form: Form) => !isDiagram || (form !== 'board' && form !== 'screen');
  const [known] = named.find(([form, pattern]) => isOffered(form) && pattern.test(words)) ?? [];
  if (known) return known;
  const shown = examples.filter(({ answer }) => isOffered(forms[answer.form]));
  const { answer } = await model.fill(formWanted, {
    words,
    instructions: choosing,
    examples: shown,
    signal,
    ...(data.modeltype && { model: data.modeltype }),
  });
  const form = forms[answer.form];
  return isOffered(form) ? form : 'flow';
}

const choosing =
  'You say in which form something is drawn: the steps of something with its decisions, servers and services in a cloud, the tables of a database, messages between people or systems one after the other, notes with thoughts, or the screen of an application. In doubt it is the steps.';
const examples = Object.entries({
  'the way of a refund': 'steps',
  'Load balancer, two web servers and a cache': 'cloud',
  'What happens between browser and server when I sign in': 'messages',
  'customers with their orders and invoices': 'database',
  'risks of our launch': 'notes',
  'sign in with email and password': 'screen',
  'how we hire people': 'steps',
} as const).map(([words, form]) => ({ words, answer: { form } }));
