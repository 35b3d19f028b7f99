/** What describes a logged action; its type says which of these it has. */
export interface LogData {
  spaceid?: string;
  spacename?: string;
  projectid?: string;
  projectname?: string;
  projectType?: string;
  drawingType?: string;
  pageid?: string;
  feedbackid?: string;
  oldtitle?: string;
  newtitle?: string;
  /** What was said to those who hear of it. */
  words?: string;
}

type Names = { item: string; space: string; before: string; words: string };

const messages = {
  'ADD-UIDRAWING': ({ item, space }) => `Created the wireframe ${item} in ${space}`,
  'ADD-MINDCOVE': ({ item, space }) => `Created the board ${item} in ${space}`,
  'ADD-FLOW': ({ item, space }) => `Created the flow ${item} in ${space}`,
  'ADD-DOC': ({ item, space }) => `Created the document ${item} in ${space}`,
  'PROJECT-RENAMED': ({ item, before }) => `Renamed ${before} to ${item}`,
  'PROJECT-COPIED': ({ item }) => `Sent you the copy ${item}`,
  'PROJECT-LEFT': ({ item }) => `Left ${item}`,
  'ADD-MEMBER': ({ item }) => `Shared ${item} with you`,
  'DEL-MEMBER': ({ item }) => `Removed you from ${item}`,
  'ADD-SPACE-MEMBER': ({ space }) => `Added you to the space ${space}`,
  'SPACE-RENAMED': ({ space, before }) => `Renamed the space ${before} to ${space}`,
  'SPACE-LEFT': ({ space }) => `Left the space ${space}`,
  'SPACE-TRASHED': ({ space }) => `Moved the space ${space} to the trash`,
  'SPACE-DELETED': ({ space }) => `Deleted the space ${space}`,
  'SPACE-RESTORED': ({ space }) => `Restored the space ${space}`,
  'ADD-SPACE-OWNER': ({ space }) => `Handed over the space ${space}`,
  'ITEM-TRASHED': ({ item }) => `Moved ${item} to the trash`,
  'ITEM-RESTORED': ({ item }) => `Restored ${item} from the trash`,
  'ADD-COMMENT': ({ item, words }) => `Commented on ${item}${words}`,
  'ADD-COMMENT-REPLY': ({ item, words }) => `Replied to a comment on ${item}${words}`,
  'ADD-MENTION': ({ item, words }) => `Mentioned you on ${item}${words}`,
  'DESIGNFILE-COMMENT-ADD': ({ item, words }) => `Commented on ${item}${words}`,
  'DESIGNFILE-COMMENT-ADDREPLY': ({ item, words }) => `Replied to a comment on ${item}${words}`,
  // What any power-up tells goes by the name of the first that did.
  'ZOOMMEETING-CREATE': ({ item, words }) => `Sent a message from a power-up on ${item}${words}`,
  'ADD-PINPOWERUP': ({ item, space }) => `Pinned ${item} to ${space}`,
  UNPINPOWERUP: ({ item, space }) => `Unpinned ${item} from ${space}`,
} satisfies Record<string, (names: Names) => string>;

export type LogType = keyof typeof messages;

/** The text of an alert, which stands under the name of the user who acted; empty for a type that has none. */
export function getLogMessage(logtype: string, { projectname = '', spacename = '', oldtitle = '', words = '' }: LogData = {}): string {
  if (!Object.hasOwn(messages, logtype)) return '';
  const said = words && `: “${words}”`;
  return messages[logtype as LogType]({ item: `“${projectname}”`, space: `“${spacename}”`, before: `“${oldtitle}”`, words: said });
}
