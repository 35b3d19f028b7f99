import { date } from './dates.ts';
import { nullText, record } from './record.ts';

/** A message of the team chat. `message` is markup; `pos` is the spot of the page that it points at, as "x,y". */
export class QZ_VideoTextChatItem extends record(
  {
    id: nullText,
    creator: nullText,
    creatorFirstName: nullText,
    isCreator: false,
    imageUrl: nullText,
    message: nullText,
    createDate: date,
    isAnnotate: false,
    pos: '',
    annotatePageId: nullText,
    mentions: undefined as string[] | undefined,
    /** Veka has written the message: it is markdown, and may name what she has made. */
    halvoro: false,
    components: undefined as { cid: string; type: string; label: string }[] | undefined,
  },
  { messageStr: ({ message }) => (message ?? '').replace(/\r\n|\n|\r/g, '<br/>') },
) {}
