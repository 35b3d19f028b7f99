/*
 * Turns people and the messages between them into a sequence diagram, and reads one back. Names
 * serve as keys in a new diagram; `read` goes from the keys to the texts of the nodes, which may
 * differ from them.
 */
import { isDeepStrictEqual } from 'node:util';
import { type SequenceAnswer, sequence } from '../../../contract/ai/diagrams.ts';
import { readDiagram } from '../../../contract/diagram.ts';
import { diagramReply } from '../diagrams.ts';
import { kind } from '../kind.ts';

export default kind({
  asked: ['gensequence'],
  answers: sequence,
  reply({ title, people, messages }, { present }) {
    // Only a message that equals an earlier one in every field goes; the same text between other
    // people stays.
    const isNew = (message: object, index: number) => messages.findIndex((each) => isDeepStrictEqual(each, message)) === index;
    // The flag is written only when it is true, and `read` takes a missing one as false.
    const linkDataArray = messages.filter(isNew).map(({ isAnswer, ...message }) => ({ ...message, ...(isAnswer && { isAnswer }) }));
    // Who neither says nor hears anything takes no part.
    const taking = [...new Set(people)].filter((name) => linkDataArray.some(({ from, to }) => from === name || to === name));
    const nodeDataArray = taking.map((name) => ({ key: name, text: name }));
    return diagramReply({ title, diagramType: 'sequence', nodeDataArray, linkDataArray }, present);
  },
  changes: {
    as: 'whole',
    read(present): SequenceAnswer {
      const { title, nodeDataArray: nodes, linkDataArray: links } = readDiagram(present);
      const nameOf = (key: string) => nodes.find((node) => node.key === key)?.text ?? '';
      return {
        ...{ title: title || 'Sequence', people: nodes.map(({ text }) => text) },
        messages: links.map(({ from, to, text, isAnswer = false }) => ({ from: nameOf(from), to: nameOf(to), text, isAnswer })),
      };
    },
    // A name may also be the text of a message, so removing "Log in" takes away the messages that
    // say so, and removing a person takes away all that they send or receive.
    without: ({ people, messages, title }, names) => ({
      ...{ title, people: people.filter((name) => !names.has(name)) },
      messages: messages.filter(({ from, to, text }) => ![from, to, text].some((name) => names.has(name))),
    }),
  },
});
