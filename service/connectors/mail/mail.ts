/*
 * Connects an IMAP and SMTP mailbox as an app: it checks a sign-in, reads letters, lists folders,
 * tells which letters are new and sends one. Reading runs inside `inMailbox`, which hands over a
 * client; `openFolder` selects the folder, `findLetters` or `fetchLetters` gets the letters, and
 * `itemsOf` has the reader turn them into items. `newsIn` holds no state between calls: what it
 * knows of a folder travels in the JSON string `place`, which the caller has to hand back next
 * time. Sending and news are tied by `ownIds`, the ending by which letters sent from here are
 * recognised and skipped.
 */
import type { ImapFlow, MailboxObject } from 'imapflow';
import type { Idea } from '#contract/automations/catalogue.ts';
import { matchesSearch } from '#contract/search.ts';
import { type AppTrigger, MaybeSent, type News, type ReadItem, WatchGone } from '../../automations/apps.ts';
import { type Reader, readingHere } from '../../base/Beside.ts';
import { Refusal } from '../../Refusal.ts';
import type { AppAdapter } from '../AppAdapter.ts';
import { fetchLetters, findLetters, inMailbox, type Letter, type MailSignIn, withPost, withTimeLimit } from './Mailbox.ts';

const ideas: readonly Idea[] = [
  {
    label: 'What to do about them',
    sub: 'A card for each thing that somebody asks for',
    type: 'kanban',
    prompt: 'What these emails ask us to do: a card for each request, with who asks for it.',
  },
  {
    label: 'What they are about',
    sub: 'Their themes, with the most important first',
    type: 'themes',
    prompt: 'The themes of these emails, with what was said about each.',
  },
  {
    label: 'A short summary',
    sub: 'To read in a minute',
    type: 'document',
    prompt: 'What these emails say, for somebody who has not read them.',
  },
];

/** How many letters are read where nobody says it, and how many start runs at once. */
const [usual, mostAtOnce] = [20, 50];
/** How the ids end that we give. */
const ownIds = '@quazel>';
/**
 * One @ with something on both sides, and no space, comma or semicolon, which are the characters
 * that `send` splits recipients at. A domain without a dot passes.
 */
const mailForm = /^[^\s@,;]+@[^\s@,;]+$/;

/** Any mailbox that speaks IMAP and SMTP. */
export const mail: AppAdapter<MailSignIn> = {
  category: 'talk',
  app: {
    id: 'mail',
    name: 'Mail',
    item: 'email',
    items: 'emails',
    form: [
      { key: 'address', label: 'Email address', required: true },
      {
        key: 'password',
        label: 'Password',
        required: true,
        isSecret: true,
        help: 'Some providers want an app password, which you make in your account there.',
      },
      { key: 'imap', label: 'Incoming server (IMAP)', help: 'As mail.example.com. Left empty, it is “imap.” and what follows the @.' },
      { key: 'smtp', label: 'Outgoing server (SMTP)', help: 'Left empty, it is “smtp.” and what follows the @.' },
    ],
    events: [
      {
        id: 'arrives',
        label: 'an email arrives',
        api: 'IMAP',
        often: true,
        reads: { say: 'that email', query: 'latest' },
        watch: { picker: 'folders', say: 'in “{name}”', any: true },
      },
    ],
    queries: [
      { id: 'latest', name: 'Latest emails', line: 'The newest in your inbox.', say: 'the latest emails' },
      { id: 'unread', name: 'Unread emails', line: 'What you have not opened yet.', say: 'unread emails' },
      {
        id: 'search',
        name: 'Emails about something',
        line: 'Those with the words that you type.',
        say: 'emails about “{text}”',
        ask: { label: 'Words', placeholder: 'invoice', chips: ['invoice', 'feedback', 'order'] },
      },
      {
        id: 'from',
        name: 'Emails from somebody',
        line: 'By name or address.',
        say: 'emails from {text}',
        ask: { label: 'From', placeholder: 'ada@example.com', chips: [] },
      },
      {
        id: 'folder',
        name: 'Emails in a folder',
        line: 'The newest in a folder that you pick.',
        say: 'emails in “{name}”',
        pick: 'folders',
      },
    ].map((query) => ({ ...query, isListed: true, api: 'IMAP', ideas })),
    actions: [
      {
        id: 'send',
        label: 'email it',
        apis: ['SMTP'],
        fields: [
          { key: 'to', label: 'Recipients', required: true, placeholder: 'ada@example.com, grace@example.com' },
          { key: 'subject', label: 'Subject' },
          { key: 'note', label: 'Message', long: true },
        ],
      },
    ],
    pickers: [{ id: 'folders', name: 'folder' }],
    guidance: {
      placeholder: 'Ask about your emails…',
      tips: [
        'What do my latest emails ask me to do?',
        'Sum up my unread emails, the most urgent first',
        'A kanban board of what my latest emails ask for',
      ],
    },
  },

  async signIn({ address = '', password = '', imap = '', smtp = '' }) {
    const domain = address.split('@')[1];
    if (!domain || !mailForm.test(address)) throw new Refusal('This is no email address.');
    const withPort = (host: string, port: number) => (/:\d+$/.test(host) ? host : `${host}:${port}`);
    const signIn = {
      address,
      password,
      imap: withPort(imap || `imap.${domain}`, 993),
      smtp: withPort(smtp || `smtp.${domain}`, 465),
    };
    // Both servers are tried with work that does nothing. If either attempt fails, this rejects,
    // so wrong details show up here and not at the first run.
    await Promise.all([inMailbox(signIn, async () => {}), withPost(signIn, async () => {})]);
    return signIn;
  },

  // A query decides what is read; without one, it is the newest of the watched folder or of the
  // inbox.
  read: (signIn, reading, beside = readingHere) =>
    inMailbox(signIn, async (client) => {
      const { read, when } = reading;
      const query = read && 'query' in read ? read : undefined;
      const watched = !query && when.kind === 'app' ? when.watch?.id : undefined;
      // `openFolder` takes undefined as the inbox, so every query but `folder` looks there.
      await openFolder(client, query?.query === 'folder' ? query.value?.id : watched);
      // An app trigger gets one letter here, since its event stands for one; other runs without a
      // query get 20.
      if (!query) return itemsOf(await findLetters(client, [{ all: true }], when.kind === 'app' ? 1 : usual), beside);
      const words = (query.text ?? '').split(/\s+/).filter(Boolean);
      // Each word becomes a criterion of its own: “invoice march” gives [{ text: 'invoice' }, {
      // text: 'march' }].
      const searches = {
        search: words.map((text) => ({ text })),
        from: words.map((from) => ({ from })),
        unread: [{ seen: false }],
      }[query.query];
      // `latest` and `folder` have no entry above, and a search without words gives an empty list.
      // Both fall back to all letters.
      return itemsOf(await findLetters(client, searches?.length ? searches : [{ all: true }], query.count ?? usual), beside);
    }),

  itemFields: async () => [
    { path: 'subject', label: 'Subject' },
    { path: 'from', label: 'From' },
    { path: 'received', label: 'Received' },
    { path: 'text', label: 'Text' },
    { path: 'address', label: 'Address of the sender' },
  ],

  pick: (signIn, { q }) =>
    inMailbox(signIn, async (client) => {
      // Servers also list names that are mere parents of other folders or no longer exist. These
      // cannot be opened, so they are not offered.
      const folders = (await client.list()).filter(({ flags }) => !flags.has('\\Noselect') && !flags.has('\\NonExistent'));
      // The id stays the exact path, because `openFolder` opens by it; the search matches the name
      // that is shown.
      const named = folders.map(({ path }) => ({ id: path, name: path === 'INBOX' ? 'Inbox' : path }));
      return named.filter(({ name }) => matchesSearch(name, q));
    }),

  settings: async () => [
    { key: 'from', label: 'Only from', type: 'text', help: 'A name, an address or a part of one.' },
    { key: 'subject', label: 'Only with this in the subject', type: 'text' },
  ],

  news: (signIn, when, place, beside = readingHere) => inMailbox(signIn, (client) => newsIn(client, when, place, beside)),

  // Checks everything before it connects, so a Refusal about the recipients means that nothing
  // went out. Errors after that are split by whether the letter may have arrived.
  async send(signIn, { config, key, board, picture }) {
    const textOf = (name: string) => String(config[name] ?? '').trim();
    const to = textOf('to')
      .split(/[\s,;]+/)
      .filter(Boolean);
    const wrong = to.find((address) => !mailForm.test(address));
    if (wrong || to.length === 0) throw new Refusal(wrong ? `“${wrong}” is no email address.` : 'Nobody is named to send it to.');
    // The message id is made from the run's key, so the same key gives the same id, and its ending
    // lets `newsIn` skip the letter if it lands in a watched folder. Slashes in the title would
    // read as a path in the file name: “Q1/Q2” is attached as “Q1-Q2.png”.
    const letter = {
      from: signIn.address,
      to,
      subject: textOf('subject') || board.title,
      messageId: `<${key}${ownIds}`,
      text: [textOf('note'), `${board.title}\n${board.address}`].filter(Boolean).join('\n\n'),
      ...(picture && { attachments: [{ filename: `${board.title.replace(/[/\\]/g, '-')}.png`, content: picture }] }),
    };
    await withPost(signIn, async (post) => {
      // A response code means that the server answered and said no, so nothing was taken. Without
      // one, nobody knows how far the letter got, and it must not be reported as plainly failed.
      const { rejected = [] } = await withTimeLimit(post.sendMail(letter)).catch(({ responseCode, response }) => {
        if (responseCode) throw new Refusal(`The mail server refused it: ${String(response).slice(0, 300)}`);
        throw new MaybeSent('the connection was lost while it was being sent, so it may have arrived.');
      });
      // Some recipients were taken and some not. A plain refusal would invite sending again, and
      // the others would get the letter twice.
      if (rejected.length > 0) throw new MaybeSent(`the mail server did not take it for ${rejected.join(', ')}. The others have it.`);
    });
    return undefined;
  },
};

/**
 * Opens read-only, so that reading here does not mark letters as seen for their owner.
 */
async function openFolder(client: ImapFlow, path = 'INBOX'): Promise<MailboxObject> {
  try {
    return await client.mailboxOpen(path, { readOnly: true });
  } catch (error) {
    const { serverResponseCode, responseStatus } = error as { serverResponseCode?: string; responseStatus?: string };
    // Just these two answers count as a missing folder. Anything else, such as a lost connection,
    // is passed on unchanged, as the folder may well be there still.
    if (serverResponseCode !== 'NONEXISTENT' && responseStatus !== 'NO') throw error;
    throw new WatchGone(`The folder “${path}” is no longer there. Pick another one.`);
  }
}

/** Up to where an automation knows a folder. */
interface Place {
  /**
   * The UIDVALIDITY of the folder, as a string because JSON cannot hold the bigint that the client
   * gives. Uids can be compared only while it stays the same.
   */
  readonly validity: string;
  /**
   * The highest uid that is dealt with; the next search starts one above it.
   */
  readonly uid: number;
  /** When the newest letter came, and the ids of the last: a server may number them all anew. */
  readonly at: number;
  /**
   * Holds at most `mostAtOnce` ids; the front ones are dropped first.
   */
  readonly ids: readonly string[];
}

/**
 * The first call only notes where the folder stands and tells no events. Later calls go by uid
 * while the numbering holds, and by time and message id when the server has numbered anew. Letters
 * that the settings filter out still move the place on, so they are not looked at again.
 */
async function newsIn(client: ImapFlow, { watch, config }: AppTrigger, place: string | undefined, beside: Reader): Promise<News> {
  const { uidValidity, uidNext } = await openFolder(client, watch?.id);
  const validity = String(uidValidity);
  const known: Place | undefined = place ? JSON.parse(place) : undefined;
  if (!known) {
    const letters = await findLetters(client, [{ all: true }], mostAtOnce);
    // With `uidNext` 101, all up to uid 100 counts as known.
    return { place: placeAfter({ validity, uid: uidNext - 1, at: 0, ids: [] }, letters), events: [] };
  }
  const isSame = known.validity === validity;
  // Known up to 100 and `uidNext` still 101: nothing has come, so the search is spared.
  if (isSame && uidNext === known.uid + 1) return { place: place as string, events: [] };
  // The star in a uid range stands for the highest uid, and a range works in both directions:
  // “101:*” finds letter 100 if it is the last. The filter below drops it. SINCE knows days and no
  // hours, so the search by date begins a day early and `isNew` sorts out the rest.
  const search = isSame ? { uid: `${known.uid + 1}:*` } : { since: new Date(known.at - 86_400_000) };
  const uids = ((await client.search(search, { uid: true })) || [])
    .filter((uid) => !isSame || uid > known.uid)
    .sort((one, other) => one - other);
  // By uid, the oldest 50 are taken and the others wait for the next call. After a renumbering all
  // are fetched, because the old uid gives no point to go on from.
  const found = await fetchLetters(client, isSame ? uids.slice(0, mostAtOnce) : uids);
  // After a renumbering, a letter with the same time as the last one is new if its id is not
  // noted. One without an id must be strictly later, since nothing else tells it apart.
  const isNew = ({ at, messageId }: Letter) => isSame || (messageId ? at >= known.at && !known.ids.includes(messageId) : at > known.at);
  // What automations send must not start them again.
  const letters = found.filter((letter) => isNew(letter) && !letter.messageId.endsWith(ownIds)).reverse();
  const items = await itemsOf(letters, beside);
  // Ignores case. An empty setting is contained in every text and lets all pass, but a letter that
  // lacks the field never matches.
  const has =
    (field: 'from' | 'address' | 'subject', words: unknown) =>
    ({ fields }: ReadItem) =>
      fields[field]?.toLocaleLowerCase().includes(
        String(words ?? '')
          .trim()
          .toLocaleLowerCase(),
      );
  // If 101 to 220 are new, 101 to 150 are read now and 150 is noted, so the next call starts at
  // 151. Otherwise the greater of both is taken, because a letter can arrive between opening the
  // folder and searching it.
  const uid = isSame && uids.length > mostAtOnce ? (uids[mostAtOnce - 1] as number) : Math.max(uidNext - 1, uids.at(-1) ?? 0);
  return {
    place: placeAfter({ ...known, validity, uid }, letters),
    events: items.filter(
      (item) => (has('from', config?.from)(item) || has('address', config?.from)(item)) && has('subject', config?.subject)(item),
    ),
  };
}

/**
 * Moves the time forward and never back, also when there are no letters, and adds their ids. Empty
 * ids are left out, as they could not identify anything.
 */
const placeAfter = (known: Place, letters: readonly Letter[]): string =>
  JSON.stringify({
    ...known,
    at: Math.max(known.at, ...letters.map(({ at }) => at)),
    ids: [...known.ids, ...letters.map(({ messageId }) => messageId)].filter(Boolean).slice(-mostAtOnce),
  } satisfies Place);

/**
 * Keeps the order of the letters. If one cannot be read, the whole call rejects.
 */
const itemsOf = (letters: readonly Letter[], beside: Reader): Promise<ReadItem[]> =>
  Promise.all(letters.map(({ source, at }) => beside.run('readLetter', { source, at })));
