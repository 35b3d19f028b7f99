import type { AtelionRecord, OpenAtelionRecord } from '#contract/records/AtelionRecord.ts';
import type { SharePermRecord } from '#contract/records/SharingRecord.ts';
import { QZ_UserSession } from '../QZ_UserSession.ts';
import { assetURL } from './asset-addresses.ts';
import { date, dateTimeText, daysLeftText, givenDate } from './dates.ts';
import type { QZ_Project } from './QZ_Project.ts';
import { list, record } from './record.ts';

/** A workspace. "default" holds the projects of no workspace and "trash" the deleted ones. */
export class QZ_Atelion extends record(
  {
    id: '',
    title: '',
    /** Whether an icon was uploaded. */
    icon: false,
    /** A picture of the service or "custom" and a file id, then its size, then its position: `coverOf` reads it. */
    coverArt: '',
    creator: '',
    createDate: date,
    updateDate: date,
    /** The key of the public page, which `share` turns on. */
    publicURL: '',
    share: false,
    shareDisabled: false,
    permitted: false,
    clientid: '',
    /** The company that shares the workspace, when it is another one. */
    shareClient: '',
    /** The signed-in user's role. */
    permissionType: '' as AtelionRecord['permissionType'] | '',
    /** What the user was allowed as a Reviewer. */
    sharePerm: null as SharePermRecord | null,
    membersCount: 0,
    projectsCount: 0,
    /** How many workspaces the trash holds. */
    spaceDeletedCount: 0,
    builtIn: false,
    isdeleted: false,
    deletedon: givenDate,
    /** The place in the list of workspaces. */
    sort: 0,
    urlslug: '',
    /** The kinds of the view's sections in their order, joined by ",". */
    sections: '',
    readonly: false,
    collaborators: list<OpenAtelionRecord['collaborators'][number]>(),
  },
  {
    createDateStr: (space) => dateTimeText(space, 'createDate'),
    updateDateStr: (space) => dateTimeText(space, 'updateDate'),
    canAdmin: ({ builtIn, clientid, permissionType }): boolean =>
      !qz_main.PUBLIC && (builtIn || clientid === QZ_UserSession.getUser().company || permissionType === 'Admin'),
    sharedClient: ({ shareClient }) => shareClient,
    /** How long the trash still keeps the workspace. */
    daysToDelete: ({ isdeleted, deletedon }) => (isdeleted ? daysLeftText(deletedon) : ''),
    coverArtImage: (space) => coverURL(space, 'cover', 'images'),
    coverArtThumbImage: (space) => coverURL(space, 'cover/thumb', 'thumbs'),
    coverArtWidth: (space) => coverOf(space).width,
    coverArtHeight: (space) => coverOf(space).height,
    coverPosY: (space) => coverOf(space).top,
    isCustomCoverArt: (space) => coverOf(space).isCustom,
    customCoverID: (space) => coverOf(space).picture,
    iconImage({ id, icon, clientid }) {
      if (id === 'trash') return 'images/dash/trash2.svg';
      if (id === 'default') return 'images/dash/folder-symlink.svg';
      if (!icon) return 'images/dash/folder.svg';
      return assetURL.bucketPath(`company/${clientid}/space/${id}/icon/${id}?time=${Date.now()}`);
    },
    builtinIcon: ({ id, icon, coverArt }) => isPseudo(id) || !icon || Boolean(coverArt?.includes('builtin')),
  },
) {
  /** The items, once the workspace was opened. */
  declare projects?: QZ_Project[];
  /** The dashboard has asked for the items. */
  declare opened?: boolean;
  /** What the view of the workspace was left with. */
  declare lastSearch?: string;
  declare lastScrollPos?: number;
  /** The id of its chosen chip. */
  declare projectListLabel?: string;
}

const isPseudo = (id: string) => id === 'default' || id === 'trash';

function coverURL(space: CoverOwner, customFolder: string, folder: string): string {
  const { isCustom, picture } = coverOf(space);
  if (isPseudo(space.id)) return assetURL.production(`coverarts/${folder}/qzdefaultcover${space.id}.jpg`);
  if (isCustom) return assetURL.bucket(`company/${space.clientid}/space/${space.id}/${customFolder}/${picture}`);
  return picture && assetURL.production(`coverarts/${folder}/${picture}.jpg`);
}

type CoverOwner = { id: string; clientid: string; coverArt: string };

/** A picture of the service has no size once it has a position; it is then measured when it has loaded. */
function coverOf({ id, coverArt }: CoverOwner) {
  const parts = (coverArt ?? '').split('#--__--#');
  const isCustom = parts.length > 2 && parts[0] === 'custom';
  const [picture = '', size = '', top = '', ...others] = isCustom ? parts.slice(1) : parts;
  const hasSize = !isPseudo(id) && (isCustom || parts.length === 2);
  const [width = '', height = ''] = hasSize ? size.split(',') : [];
  return { isCustom, picture, width: whole(width, 0), height: whole(height, 0), top: others.length ? -1 : whole(top, -1) };
}

function whole(text: string, otherwise: number): number {
  const number = Number.parseInt(text, 10);
  return Number.isNaN(number) ? otherwise : number;
}
