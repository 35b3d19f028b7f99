import { date } from './dates.ts';
import { nullText, record } from './record.ts';

/** A message in a conversation with the assistant, whose name is "halvoro" there. */
export class QZ_HalvoroChatItem extends record(
  {
    id: nullText,
    creator: nullText,
    creatorFirstName: nullText,
    isCreator: false,
    imageUrl: nullText,
    message: nullText,
    createDate: date,
    showUsername: false,
    execfunc: false,
    halvoro: false,
  },
  { messageStr: ({ message }) => message ?? '' },
) {}
