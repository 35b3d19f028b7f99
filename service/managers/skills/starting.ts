/** What the public library begins with. */
interface StartingSkill {
  /**
   * Skills notes this id in stockedItems when it adds the skill, and passes over ids that are
   * noted there. A skill under a new id is therefore added at the next start, next to the old one,
   * which stays.
   */
  readonly id: string;
  /**
   * Also kept as the text in the skill's settings. As the id is made from it, another name makes
   * another skill.
   */
  readonly name: string;
  /**
   * Searched together with the name and the tags, so words that people may look for are of use
   * here.
   */
  readonly description: string;
  /**
   * A key of outputTypes(), from which the category is taken when the skill is added. A key that
   * is not found there, such as anything, gives the category general.
   */
  readonly outputType: string;
  /**
   * Words with spaces between them in a single string, not a list. The search joins them to the
   * name and the description, so a word that is in neither, such as wbs, still finds the skill.
   */
  readonly tags: string;
  /** A path in the libraries of pictures. */
  readonly icon: string;
  /**
   * Goes into the config column as part of the JSON. Lists leave that out, so a client gets it by
   * opening the skill. A new wording here does not reach a library that already has the skill,
   * because its id is passed over at the start.
   */
  readonly systemPrompt: string;
  /**
   * Kept in the same JSON as the system prompt. It has no column of its own, so the search does
   * not look at it.
   */
  readonly placeholderText: string;
}

/**
 * Makes the id from the name: lower case, with each run of other characters than letters, digits
 * and underscores as one hyphen, so First-time customer becomes skill-first-time-customer. Two
 * names that differ only in case or punctuation would get the same id, and the second would be
 * skipped without an error. The picture is a bare file name: key becomes
 * app/lattico/illustrations/emoji/key.svg, to which Skills.describe adds the address of the
 * service. Nothing checks at the start that the picture exists; the test that restarts the service
 * fetches the icons.
 */
const skill = (
  outputType: string,
  picture: string,
  [name, description]: readonly [string, string],
  placeholderText: string,
  systemPrompt: string,
  tags = '',
): StartingSkill => ({
  id: `skill-${name.toLowerCase().replaceAll(/\W+/g, '-')}`,
  name,
  description,
  outputType,
  tags,
  placeholderText,
  systemPrompt,
  icon: `app/lattico/illustrations/emoji/${picture}.svg`,
});

/**
 * The order counts: the public library sorts by downloads and then by the order of adding, so a
 * new library shows the skills as they stand here. One put in later comes after those already
 * stored, wherever it stands in this list. Taking an entry out does not remove it from a library
 * that has it. The rows have no creator and no team and are approved at once, so everybody sees
 * them and only staff may change them. Several may share an output type, as the two flowcharts do.
 */
export const startingSkills: readonly StartingSkill[] = [
  skill(
    'flowchart',
    'hospital',
    ['Support triage', 'Leads from a first report to who takes care of it'],
    'What do people report?',
    'Begin with the report that comes in. Ask one question at a time, the most urgent first, and give every question exactly two ways out. End each way with who takes care of it and how soon.',
    'support help desk incident',
  ),
  skill(
    'flowchart',
    'key',
    ['Approval process', 'Who decides what, with the way back when something is missing'],
    'What has to be approved?',
    'Name in each step who acts, then what they do. Every decision has a way for yes and a way for no. A no leads back to the step that can mend it, never to a dead end.',
    'process sign-off',
  ),
  skill(
    'tree',
    'deciduous-tree',
    ['Work breakdown', 'Parts that one person can finish in a week'],
    'Which project do you want to break down?',
    'Break the work down by its results, not by departments. Use at most three levels. The lowest level has parts that one person can finish within a week. Leave no part out, and name none twice.',
    'project scope wbs',
  ),
  skill(
    'customer_journey',
    'footprints',
    ['First-time customer', 'The journey of somebody who has never heard of you'],
    'What do they come for?',
    'Tell the journey of somebody who has never heard of us: from the need over the first visit to the second purchase. Name at each stage what they do, what they worry about, and one thing that we could do better.',
    'research experience',
  ),
  skill(
    'kanban',
    'package',
    ['Product launch', 'Columns and cards from the last test to the first week'],
    'What do you launch?',
    'Use the columns To prepare, In progress, In review and Done. Each card begins with a verb and is work for one person. Include a way back in case something goes wrong, and what happens in the first week after the launch.',
    'release marketing',
  ),
  skill(
    'gantt',
    'spiral-calendar',
    ['Plan with buffers', 'A schedule that survives the first surprise'],
    'What do you plan, and until when?',
    'Plan backwards from the last day. Group the tasks by phase. After each phase leave a buffer of about a fifth of its time, as a task called Buffer. No task is longer than two weeks.',
    'schedule project',
  ),
  skill(
    'checklist',
    'waving-hand',
    ['First week of a colleague', 'What a new colleague needs, day by day'],
    'For which role?',
    'Begin each task with the day on which it is due, from Monday to Friday. On the first day there are people to meet and things that work, not forms. Include one small task that the new colleague finishes alone.',
    'onboarding people',
  ),
  skill(
    'checklist',
    'magnifying-glass-tilted-left',
    ['Accessibility check', 'What to try before a screen goes out'],
    'Which screen or product?',
    'List things that one person can try within two minutes each, without special software. Cover the keyboard, contrast, text at twice its size, labels of fields, messages about errors and motion. Say in each what has to happen.',
    'quality a11y design',
  ),
  skill(
    'notes',
    'speech-balloon',
    ['Calm retrospective', 'Looks at the work, not at people'],
    'Which project or weeks?',
    'Use the columns Kept us going, Held us up and Try next. Write about the work, never about persons. Each note is one short sentence. In Try next each note is an experiment that can begin tomorrow.',
    'retro agile team',
  ),
  skill(
    'ideas',
    'light-bulb',
    ['Ideas without money', 'What can be tried this week with what is there'],
    'Ideas for what?',
    'Only suggest what a small team can try within a week with what it has. Begin each idea with a verb. No two ideas are alike, and at least one is unusual.',
    'brainstorm',
  ),
  skill(
    'wireframe',
    'mobile-phone',
    ['One task a screen', 'Short forms with one main button'],
    'What should people get done?',
    'Each screen has one task and one main button, which says what happens. Ask for as little as possible. Put labels above their fields. Say what goes on in plain words, without jargon.',
    'form mobile design',
  ),
  skill(
    'design_frame',
    'megaphone',
    ['Quiet announcement', 'One message, few words, much room'],
    'What do you announce?',
    'One message in at most seven words, then one short line with when and where. No exclamation marks and no superlatives. Leave more than half of the page empty.',
    'poster social',
  ),
  skill(
    'document',
    'memo',
    ['Decision record', 'What was decided, why, and what was given up'],
    'What have you decided?',
    'Write these parts, in this order: Decision, in one sentence. Reasons. What else we thought about, with why not. What follows from it, with who does it. Use plain words and short sentences.',
    'architecture meeting',
  ),
  skill(
    'document',
    'newspaper',
    ['Release notes for people', 'Changes as their users notice them'],
    'What has changed?',
    'Write for the people who use the product. Begin with what they can do now, then what works better, then what was mended. One sentence each. Leave out the names of files, libraries and departments.',
    'changelog writing',
  ),
  skill(
    'spreadsheet',
    'money-bag',
    ['Careful budget', 'With a reserve, and sums that follow'],
    'A budget for what?',
    'List costs by group, with a number, a price for each and the sum as a formula. Estimate high rather than low. Add a reserve of a tenth at the end, then the total.',
    'money costs',
  ),
  skill(
    'chart',
    'bar-chart',
    ['Honest chart', 'A title that says what one sees'],
    'What should the chart show?',
    'The title says what one sees, with the number that matters. Use at most four series and seven labels. Name the unit in the names of the series.',
    'data report',
  ),
  skill(
    'anything',
    'seedling',
    ['Plain words', 'Short sentences that everybody understands'],
    'What do you want to say?',
    'Write so that a twelve-year-old understands it: short sentences, common words, no abbreviations. Say who does something. Explain what cannot be said simply.',
    'writing language',
  ),
  skill(
    'anything',
    'globe-showing-europe-africa',
    ['For readers everywhere', 'Nothing that only one country understands'],
    'What is it about?',
    'Write dates as 3 March 2027 and times with 24 hours. Use metric units. Leave out idioms, jokes and examples that only people of one country understand. Use names from different parts of the world.',
    'international translation',
  ),
];
