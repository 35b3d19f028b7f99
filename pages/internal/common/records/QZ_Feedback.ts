import { QZ_UserSession } from '../QZ_UserSession.ts';
import { htmlEncode } from '../utils/escaping.ts';
import { safeMessageHtml } from '../utils/sanitise.ts';
import { resolveUrls } from '../utils/text.ts';
import { assetURL } from './asset-addresses.ts';
import { ageText, date, dayText } from './dates.ts';
import { nullText, own, record } from './record.ts';

/** A comment on a page. */
export class QZ_Feedback extends record(
  {
    id: nullText,
    projectid: nullText,
    clientid: own(nullText),
    pageid: nullText,
    message: nullText,
    creator: nullText,
    creatorName: nullText,
    createDate: date,
    /** The position of the comment's pin on the page. */
    pos: nullText,
    /** The place that its arrow points at. */
    arrow: nullText,
    /** The first comment of the thread that this one answers. */
    reply: nullText,
    parentReply: nullText,
    comment: nullText,
    /** The file extension of the attachment, or "suggest" for a suggested design. */
    attached: nullText,
    /** The whole thread is resolved. */
    resolved: null as boolean | null,
  },
  {
    /** The message as safe markup, with line breaks and links. What looks like a tag is a part of the text. */
    messageStr: ({ message }) => safeMessageHtml(resolveUrls(message ?? '', htmlEncode).replace(/\r\n|\n|\r/g, '<br/>')),
    createDateStr: ({ createDate }) => dayText(createDate),
    createDatePast: ({ createDate }) => ageText(createDate),
    creatorNameStr: ({ creator, creatorName }) => (QZ_UserSession.isUser(creator) ? 'Me' : creatorName),
    canDelete({ creator }): boolean {
      if (qz_main.PUBLIC || !QZ_UserSession.isSignedIn()) return false;
      return QZ_UserSession.isUser(creator) || qz_main.PERMISSION === 'Owner' || qz_main.PERMISSION === 'Admin';
    },
    attachURL: (comment): string => attachmentURL(comment, 'feedback'),
    thumbnailURL: (comment): string => attachmentURL(comment, 'feedback/thumbnail'),
  },
) {}

function attachmentURL({ id, pageid, attached }: { id: string | null; pageid: string | null; attached: string | null }, folder: string) {
  const project = qz_main.editorController?.projectObj;
  const extension = attached === 'suggest' ? 'png' : attached;
  return assetURL.storage(`company/${project?.company}/projects/${project?.id}/pages/${pageid}/${folder}/${id}.${extension}`);
}
