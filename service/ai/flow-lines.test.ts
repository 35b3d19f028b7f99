import { expect, test } from 'vitest';
import { type Diagram, readDiagram } from '#contract/diagram.ts';
import { flowOfLines, linesOfFlow } from './flow-lines.ts';
import { changeLines } from './lines.ts';

const ways = (text: string): Diagram => {
  const links = text.split(' ').map((way) => way.split(/[>:]/));
  const keys = [...new Set(links.flatMap((way) => way.slice(0, 2)))].sort();
  return readDiagram({
    nodeDataArray: keys.map((key) => ({ key, text: key })),
    linkDataArray: links.map(([from, to, text]) => ({ from, to, text })),
  });
};
const told = ({ nodeDataArray, linkDataArray }: Diagram) => {
  const nameOf = (key: string) => nodeDataArray.find((node) => node.key === key)?.text;
  return linkDataArray.map(({ from, to, text }) => `${nameOf(from)}>${nameOf(to)}${text && `:${text}`}`).join(' ');
};

/** a, then the question b, whose answers lead to c and d; both end in e. */
const flow = ways('a>b b>c:Yes b>d:No c>e d>e');

test('a flow chart reads as lines and comes back the same', () => {
  const lines = linesOfFlow(flow);
  expect(lines.lines.map(({ text }) => text)).toEqual(['a', 'b (Yes: 3, No: 4)', 'c (then 5)', 'd', 'e']);
  expect(flowOfLines(lines, flow)).toEqual(flow);
});

test.each([
  { what: 'a new step', changes: [{ do: 'add', after: 1, text: 'n' }], after: 'a>n n>b b>c:Yes b>d:No c>e d>e' },
  { what: 'one after a question', changes: [{ do: 'add', after: 2, text: 'n' }], after: 'a>b b>n:Yes b>d:No n>c c>e d>e' },
  { what: 'one after a step that leads elsewhere', changes: [{ do: 'add', after: 3, text: 'n' }], after: 'a>b b>c:Yes b>d:No c>n n>e d>e' },
  {
    what: 'two at the end',
    changes: ['n', 'o'].map((text) => ({ do: 'add', after: 5, text })),
    after: 'a>b b>c:Yes b>d:No c>e d>e e>n n>o',
  },
  {
    what: 'a new question',
    changes: [{ do: 'add', after: 4, text: 'n (Yes: 5, No: 1)' }],
    after: 'a>b b>c:Yes b>d:No c>e d>n n>e:Yes n>a:No',
  },
  { what: 'a step less', changes: [{ do: 'remove', line: 3 }], after: 'a>b b>e:Yes b>d:No d>e' },
  { what: 'another name without its ways', changes: [{ do: 'write', line: 2, text: 'x' }], after: 'a>x x>c:Yes x>d:No c>e d>e' },
  { what: 'other ways', changes: [{ do: 'write', line: 4, text: 'd (then 1)' }], after: 'a>b b>c:Yes b>d:No c>e d>a' },
])('$what', ({ changes, after }) => {
  const changed = changeLines(linesOfFlow(flow), changes as never);
  expect(told(flowOfLines(changed, flow))).toBe(after);
});
