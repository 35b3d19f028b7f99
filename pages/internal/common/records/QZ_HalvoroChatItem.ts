import { date } from './dates.ts';
import { record, text } from './record.ts';

/** A message in a conversation with the assistant, whose name is "halvoro" there. */
export class QZ_HalvoroChatItem extends record(
  {
    id: text,
    creator: text,
    creatorFirstName: text,
    isCreator: false,
    imageUrl: text,
    message: text,
    createDate: date,
    showUsername: false,
    execfunc: false,
    halvoro: false,
  },
  { messageStr: ({ message }) => message ?? '' },
) {}
