import { formatDistanceToNow } from 'date-fns';
import { date } from './dates.ts';
import { avatarURL } from './people.ts';
import { record } from './record.ts';

/** An entry of a workspace's or a project's activity feed. */
export class QZ_Activity extends record(
  {
    id: '',
    /** What kind of thing was acted on: "space", "project", "page", "file"… */
    type: '',
    /** The verb and its values, joined by "--__--". */
    operation: '',
    /** The name of the thing. */
    label: '',
    /** The entry leads somewhere when it is opened. */
    action: false,
    creator: '',
    creatorName: '',
    createDate: date,
    spaceid: '',
    clientid: '',
    projectid: '',
    projectType: '',
    /** The address of a picture. */
    thumb: '',
  },
  {
    profileImage: ({ creator }) => avatarURL(creator, 32),
    displayDateTime: ({ createDate }) => createDate && formatDistanceToNow(createDate, { addSuffix: true }),
  },
) {}
