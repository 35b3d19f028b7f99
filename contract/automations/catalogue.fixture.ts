/*
 * Gives tests a small catalogue and a builder of automations, so that each can name only the parts
 * it is about. The entries differ on purpose: Mail has listed queries, one that is not, and an
 * event that borrows the ideas of a query; Chat has no listed query; Base fills its setting with a
 * name instead of an id. Expected values in choices.test.ts follow from these entries, down to
 * their order and doubles. automationOf lays the given parts over an empty automation, and merges
 * make separately, so that one field of it can be given without the rest.
 */
import type { Catalogue } from './catalogue.ts';
import { newMonthlyCap } from './limits.ts';
import type { Automation, Make } from './record.ts';

/**
 * One word serves as the label and as the id of a content type, so it has to be an id from the
 * types below. The latest emails carry kanban twice: suggestions are expected to come out as
 * kanban, notes, with the double gone and the first order kept.
 */
const idea = (type: string) => ({ label: type, sub: '', type, prompt: `Make a ${type}` });

/**
 * The noun doubles as label and the id as icon; flags in more come last and win. As more is a
 * plain object, the compiler does not compare its flags with ContentType, so their spelling
 * matters. Without "as const" the look would widen to string and no longer fit ContentTypeLook.
 */
const type = (id: string, noun: string, more: object = {}) => ({ id, noun, label: noun, icon: id, look: 'frame' as const, ...more });

/** Mail finds exact items, a chat only what AI reads, and a drive is watched by its folders. */
export const exampleCatalogue: Catalogue = {
  apps: [
    {
      id: 'mail',
      name: 'Mail',
      item: 'email',
      items: 'emails',
      events: [
        {
          id: 'arrives',
          label: 'an email arrives',
          reads: { say: 'that email', query: 'latest' },
          watch: { picker: 'folders', key: 'folder', say: 'in “{name}”', any: true },
        },
        { id: 'full', label: 'the mailbox is full' },
      ],
      queries: [
        {
          id: 'latest',
          name: 'Latest emails',
          isListed: true,
          say: 'the latest emails',
          ideas: [idea('kanban'), idea('notes'), idea('kanban')],
        },
        {
          id: 'search',
          name: 'Search',
          isListed: true,
          say: 'emails about “{text}”',
          ask: { label: 'Search for', placeholder: 'invoice', chips: [] },
        },
        { id: 'mood', name: 'Mood', say: 'how people feel' },
      ],
      actions: [
        {
          id: 'send',
          label: 'Email it',
          fields: [
            { key: 'note', label: 'Note' },
            { key: 'to', label: 'Recipient', required: true },
          ],
        },
      ],
      pickers: [{ id: 'folders', name: 'folder' }],
    },
    {
      id: 'chat',
      name: 'Chat',
      item: 'message',
      items: 'messages',
      events: [
        {
          id: 'arrives',
          label: 'a message is posted',
          reads: { say: 'the message', ideas: [idea('notes')] },
          watch: { picker: 'channels', set: { channel: 'id', team: 'team' }, label: 'somebody writes in {name}' },
        },
      ],
      queries: [
        {
          id: 'channel',
          name: 'A channel',
          say: 'messages in {name} of {parentName} ({topic})',
          sayCurrent: 'messages in this channel',
          pick: 'channels',
        },
      ],
      actions: [{ id: 'post', label: 'post it in Chat', public: true, fields: [] }],
      pickers: [{ id: 'teams', name: 'team' }],
    },
    {
      id: 'base',
      name: 'Base',
      item: 'row',
      items: 'rows',
      events: [
        {
          id: 'changes',
          label: 'a row changes',
          only: true,
          watch: { picker: 'databases', key: 'database', set: 'name', say: 'in the database {name}', label: 'rows of {name} change' },
        },
      ],
      queries: [{ id: 'latest', name: 'Rows', isListed: true, say: 'rows of {name}', pick: 'databases' }],
      actions: [],
      pickers: [{ id: 'databases', name: 'database' }],
    },
  ],
  types: [
    type('board', 'board of notes', { agent: true }),
    type('kanban', 'Kanban board', { agent: true }),
    type('summary', 'SWOT analysis'),
    type('notes', 'sheet of notes', { placeOnly: true }),
    type('cards', 'set of cards', { placeOnly: true, each: true }),
    type('rows', 'organised table', { needsItem: true }),
  ],
  placeable: { kanban: true, notes: true, cards: true, rows: true },
  quazelEvents: [
    { id: 'comment', label: 'Somebody comments on a board.', isAboutBoard: true },
    { id: 'member', label: 'PDF files are exported', isAboutBoard: false },
  ],
  templateIndex: {
    fits: [
      { from: 'base', type: 'kanban' },
      { from: 'quazel', type: 'summary' },
      { from: 'base', type: 'kanban' },
      { from: '', type: 'board' },
    ],
  },
};

/** A new automation with some parts. */
export const automationOf = ({ make, ...parts }: Partial<Omit<Automation, 'make'>> & { make?: Partial<Make> } = {}): Automation => ({
  templateId: null,
  name: '',
  when: null,
  sourceApp: null,
  make: { type: null, title: '', prompt: '', source: '', filter: '', read: null, ...make },
  in: null,
  then: null,
  monthlyCap: newMonthlyCap,
  ...parts,
});
