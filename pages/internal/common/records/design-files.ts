import { differenceInDays, format, formatDistanceToNow } from 'date-fns';
import { date, dateOf, givenDate } from './dates.ts';
import { jsonObject } from './json.ts';
import { avatarURL, systemAccount } from './people.ts';
import { Field, nullText, record } from './record.ts';

/** One version of a design file; `width` and `height` are the picture's own size, by which comment markers are scaled. */
export class QZ_DesignFileVersion extends record({
  id: '',
  designfileid: '',
  /** The label. */
  version: '',
  /** The place among the versions, from 1. */
  sort: 0,
  filetype: '',
  previewURL: '',
  thumbnailURL: '',
  width: 0,
  height: 0,
  notes: '',
  hasComments: false,
  comments: records(() => new QZ_DesignFileCommentMarker()),
}) {}

/** A marker on a version of a design file, at which a thread of comments stands. */
export class QZ_DesignFileCommentMarker extends record({
  id: '',
  designfileid: '',
  designfileversionid: '',
  /** The position on the picture, or the second of the video. */
  marker: '',
  frameURL: '',
  createDate: date,
  messages: records(() => new QZ_DesignFileCommentMessage()),
}) {}

/** One message of a marker's thread. */
export class QZ_DesignFileCommentMessage extends record(
  {
    id: nullText,
    markerid: nullText,
    clientid: nullText,
    spaceid: nullText,
    creator: nullText,
    creatorName: nullText,
    message: '',
    /** The first message of its thread. */
    isparent: true,
    createDate: givenDate,
    commentCount: 0,
  },
  {
    /** How long ago, and from 30 days on the day. */
    displayDateTime({ createDate }) {
      const date = dateOf(createDate);
      if (!date) return '';
      return differenceInDays(new Date(), date) < 30 ? formatDistanceToNow(date, { addSuffix: true }) : format(date, 'd MMM yy');
    },
    profileImage: ({ creator }) => avatarURL(creator, 60, systemAccount),
  },
) {}

/** An uploaded design file with its versions. */
export class QZ_DesignFile extends record({
  id: nullText,
  title: nullText,
  status: nullText,
  additionaldata: nullText,
  masterfileid: nullText,
  creator: nullText,
  clientid: nullText,
  spaceid: 'default',
  createDate: date,
  versions: records(() => new QZ_DesignFileVersion()),
  options: nullText,
  thirdpartyapp: nullText,
}) {
  /** The options behind their JSON text; to change one, assign the whole changed object. */
  get optionsJSON(): object {
    return jsonObject(this.options);
  }

  set optionsJSON(options: object) {
    this.options = JSON.stringify(options);
  }
}

/** A list whose members are cast too. */
function records<Item extends { cast(source: object): Item }>(make: () => Item): Field<Item[], object[]> {
  return new Field<Item[], object[]>(
    () => [],
    (given) => (Array.isArray(given) ? given.map((each) => make().cast(each)) : given),
  );
}
