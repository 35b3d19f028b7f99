/*
 * Holds the ready-made automations as plain data, built once when the module loads. Each entry
 * gives its texts and a few parts to `template`, which fills in the rest with the same defaults
 * for all. The trigger comes from `every`, `on` or `byHand`, for a schedule, an event or a press
 * of Run. Nothing is run or checked here, so ids of types, events, apps and queries have to be
 * spelled as the rest of the program knows them.
 */
import type { Make, Schedule, Trigger } from '#contract/automations/record.ts';
import type { Template } from '#contract/automations/templates.ts';

/**
 * Weekdays count from Monday as 0, unlike in cron: 4 is Friday, which `patternOf` turns into
 * cron's 5. A time carries no zone; `nextTime` is given that separately.
 */
const every = (schedule: Omit<Schedule, 'kind'>): Trigger => ({ kind: 'schedule', ...schedule });
/**
 * Makes the same form of trigger that `draft` builds for an own event. The type takes any string,
 * so the compiler does not notice a misspelt event.
 */
const on = (event: string): Trigger => ({ kind: 'quazel', event });
/**
 * One object shared by all templates that are run by hand. Changing it in place would change each
 * of them, so copy it first.
 */
const byHand: Trigger = { kind: 'manual' };

/**
 * What differs between templates beyond id and texts. `app` and `make.read` belong together: the
 * entries that name an app also name the query to read from it, such as 'mail' with 'unread'.
 */
interface Parts {
  /**
   * Should agree with the description, which tells the user in words when the template runs;
   * nothing derives one from the other.
   */
  readonly when: Trigger;
  /**
   * The id of what is made, such as 'kanban'. When an automation runs, `makeOf` looks its type up
   * with `madeTypeOf` and refuses one that it does not find.
   */
  readonly type: string;
  /**
   * Written to the model, not to the user: `wishOf` puts an automation's prompt first in its
   * request. What the result must contain, such as the names of columns, therefore has to be said
   * here.
   */
  readonly prompt: string;
  /** The title of what the template makes, if it differs from the template's name. */
  readonly title?: string;
  /**
   * Laid over the defaults last, so it wins. `{ read: { query: 'unread' } }` replaces the null of
   * `read` and leaves type, title and prompt as they are.
   */
  readonly make?: Partial<Make>;
  /**
   * Left out, it becomes null and the place stays open. The modes 'eventboard' and 'eventspace'
   * take their place from an event, so here they go only with triggers made by `on`.
   */
  readonly in?: Template['in'];
  /** What it reads from. */
  readonly app?: string;
}

/**
 * Without a title of its own, the result is called like the template: 'weekly-retro' makes a
 * "Weekly retrospective", while 'icebreaker' makes a "Poll of the day". `then` is null throughout,
 * so no template brings an action that follows. Missing `app` and `in` become null rather than
 * undefined.
 */
const template = (
  id: string,
  category: string,
  name: string,
  description: string,
  { when, type, prompt, title = name, make, in: place = null, app }: Parts,
): Template => ({
  id,
  category,
  name,
  description,
  scope: 'quazel',
  when,
  sourceApp: app ?? null,
  in: place,
  then: null,
  make: { type, title, prompt, source: '', filter: '', read: null, ...make },
});

/**
 * The categories are constants so that entries of one category carry exactly the same text.
 * Changing a text here changes it for all of them.
 */
const team = 'Team rituals';
const planning = 'Planning';
const learning = 'Feedback and research';
const ideas = 'Ideas';

/** Quazel's own, those that most people want first. */
export const ownTemplates: readonly Template[] = [
  template('weekly-retro', team, 'Weekly retrospective', 'A fresh board for your team to look back on the week, every Friday.', {
    when: every({ every: 'week', weekday: 4, time: '14:00' }),
    type: 'retro',
    prompt:
      'Questions that open the retrospective of our week. Each note is a short, friendly question to the team, and ends with a question mark.',
  }),
  template('week-plan', planning, 'Plan of the week', 'A Kanban board that waits for you on Monday morning.', {
    when: every({ every: 'week', weekday: 0, time: '08:30' }),
    type: 'kanban',
    prompt:
      'Planning our week. The columns are To do, Doing, Waiting and Done. The cards in To do are: Choose our three goals, Share out the work, Keep an hour free for surprises.',
  }),
  template(
    'comment-actions',
    learning,
    'Comments become actions',
    'Turns each new comment into decisions, actions and questions on its board.',
    {
      when: on('comment'),
      type: 'decisions',
      prompt: 'What follows from this comment: what is decided, who does what, and what is still to answer.',
      title: 'Actions from a comment',
      in: { mode: 'eventboard' },
    },
  ),
  template(
    'meeting-follow-up',
    team,
    'After the meeting',
    'A checklist of what to follow up, on the board where a meeting has just ended.',
    {
      when: on('meeting'),
      type: 'checklist',
      prompt: 'What to do after this meeting: write down decisions, tell who was missing, and book the next one.',
      in: { mode: 'eventboard' },
    },
  ),
  template('icebreaker', team, 'Icebreaker of the day', 'A small poll that opens the day, every weekday.', {
    when: every({ every: 'weekday', time: '09:00' }),
    type: 'poll',
    title: 'Poll of the day',
    prompt: 'A light, kind question about everyday life for a team that begins its day, with four short answers.',
  }),
  template('welcome', team, 'Welcome a new member', 'When somebody joins a space, a board with their first steps is there.', {
    when: on('member'),
    type: 'checklist',
    title: 'First week',
    prompt:
      'The first week in our team, with these steps: Say hello to everybody. Read how we work. Look through the boards of this space. Have a coffee with two of us. Take on a first small task.',
    in: { mode: 'eventspace' },
  }),
  template('month-review', planning, 'Review of the month', 'Questions to answer together, on the last day of every month.', {
    when: every({ every: 'month', monthday: 'last', time: '10:00' }),
    type: 'checklist',
    prompt:
      'Review of the month, with these questions: What are we proud of? What took longer than we thought? What did customers tell us? What do we stop doing? What matters most next month?',
  }),
  template('roadmap', planning, 'Roadmap for a quarter', 'Twelve weeks as a Gantt chart, whenever you press Run.', {
    when: byHand,
    type: 'gantt',
    prompt: 'The next twelve weeks of a product team: research, design, building, testing and launch.',
  }),
  template('interview-guide', learning, 'Guide for an interview', 'Questions for a talk with a customer, whenever you press Run.', {
    when: byHand,
    type: 'document',
    prompt:
      'Questions for a talk with a customer, in three short parts: Their work, Our product, What is missing. Three open questions in each part.',
  }),
  template('idea-hour', ideas, 'Idea hour', 'Ideas to vote on, every Wednesday afternoon.', {
    when: every({ every: 'week', weekday: 2, time: '15:00' }),
    type: 'ideas',
    prompt: 'Six small improvements that a product team could try within a week.',
  }),
  template('empathy', learning, 'Empathy map', 'What a customer says, thinks, does and feels, whenever you press Run.', {
    when: byHand,
    type: 'empathy',
    prompt: 'Somebody who uses a product like ours for the first time.',
  }),
  template(
    'new-board-guide',
    ideas,
    'A first step on each new board',
    'When somebody makes a board in one of your spaces, notes with ideas are there.',
    {
      when: on('board'),
      type: 'notes',
      title: 'First steps',
      prompt: 'Questions to begin with on a board of this title, in one column.',
      in: { mode: 'eventboard' },
    },
  ),
  template('mail-requests', learning, 'What your mails ask for', 'Each Monday, a card for each thing that somebody wants from you.', {
    app: 'mail',
    when: every({ every: 'week', weekday: 0, time: '08:00' }),
    type: 'kanban',
    title: 'Requests from your mails',
    prompt: 'What these emails ask us to do: a card for each request, with who asks for it.',
    make: { read: { query: 'unread' } },
  }),
  template('slack-decisions', team, 'Decisions of a channel', 'Each Friday, what a Slack channel has agreed on and what is still open.', {
    app: 'slack',
    when: every({ every: 'week', weekday: 4, time: '15:00' }),
    type: 'decisions',
    prompt: 'What was decided in these messages, what has to be done and by whom, and what is still open.',
    make: { read: { query: 'channel' } },
  }),
  template('notion-board', planning, 'A Notion database as a board', 'The rows of a database as cards, to plan with your team.', {
    app: 'notion',
    when: byHand,
    type: 'kanban',
    prompt: 'A card for each row, in columns for how far it is.',
    make: { read: { query: 'database' } },
  }),
  template('calendar-week', planning, 'What the week brings', 'Each Monday, the events of your Google Calendar as a timeline.', {
    app: 'calendar',
    when: every({ every: 'week', weekday: 0, time: '07:30' }),
    type: 'timeline',
    prompt: 'These events in their order, each with what it is about.',
    make: { read: { query: 'next' } },
  }),
];
