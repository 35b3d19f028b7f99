import type { MemberRecord, Role } from '#contract/records/ProjectRecord.ts';
import type { SharePermRecord } from '#contract/records/SharingRecord.ts';
import type { Unsaved } from '#contract/rooms/edits.ts';
import { QZ_Global } from '../QZ_Global.ts';
import { urlRewrite } from '../utils/addresses.ts';
import { date, dateTimeText, givenDate } from './dates.ts';
import { avatarURL } from './people.ts';
import { list, record } from './record.ts';

/** A project, or another item of a workspace: `projectType` says what it is. */
export class QZ_Project extends record(
  {
    id: '',
    title: '',
    /** "uidrawing" is a project of one of the editors; the others are the rows of `kinds` and "thirdpartyapp". */
    projectType: '',
    /** The editor of a "uidrawing" or "pinpage" ("designer", "flow", "doc", "mindcove", else wireframes), or the companion application. */
    drawingType: '',
    /** The UI pack of a wireframe project, the project an item was pinned from, or the kind of a file or embed. */
    category: '',
    powerupId: '',
    /** The id of the company that owns the project. */
    company: '',
    /** The workspace; "default" or empty for none. */
    spaceId: '',
    creator: '',
    createDate: date,
    updateDate: date,
    collaborators: list<MemberRecord>(),
    /** The signed-in user's role; an empty one is the owner's. */
    permissionType: '' as Role | '',
    /** The owner's restrictions of reviewers apply. */
    checkPermission: false,
    /** What is withheld from the user as an Editor. */
    sharePerm: null as SharePermRecord | null,
    readonly: false,
    isdeleted: false,
    deletedon: givenDate,
    /** The public link: whether it is on, its key, and the view it opens. */
    share: false,
    publicURL: '',
    urlview: '',
    enableComments: true,
    enableExport: true,
    enableDocs: true,
    enablePublicEncrypt: false,
    publicLinkKey: '',
    thumbnailURL: '',
    /** JSON text. */
    options: '',
    /** The place in the workspace, counted from 1. */
    sort: 0,
    /** Marks a project of an old kind, which stays in its workspace. */
    flash: false,
  },
  {
    appURL({ id, drawingType, company, spaceId }): string {
      if (qz_main.PUBLIC) return '';
      const access = `?publicid=${qz_main.PUBLICID}&projectid=${id}`;
      const companion = companions[drawingType];
      if (companion) return `${companion()}appaccess.jsp${access}&ocid=${company}&spaceid=${spaceId}`;
      return `${QZ_Global.appURL()}apps/${drawingType}${access}`;
    },
    /** The page that the public link opens; empty for an item that has none. */
    viewLink: (project): string => viewURL(project),
    creatorImage: ({ creator }) => avatarURL(creator, 32),
    creatorDisplayName({ creator, collaborators }): string {
      const space = qz_main.atelionController?.selectedAtelion;
      if (!space) return creator;
      const members = !space.id || space.id === 'default' ? collaborators : space.collaborators;
      return members?.find(({ userid }) => userid === creator)?.name ?? creator;
    },
    createDateStr: (project) => dateTimeText(project, 'createDate'),
    updateDateStr: (project) => dateTimeText(project, 'updateDate'),
    displayProjectType: (project): string => kindOf(project)?.label ?? '',
    projectIcon: (project): string | undefined => kindOf(project)?.picture,
    /** The icon class shown where a picture is missing. */
    thumbnailPlaceholderURL: (project): string | false => kindOf(project)?.icon ?? false,
    /** The icon class of the compact listing. */
    thumbnailListingURL: ({ projectType }): string | false => listingIcons[projectType] ?? false,
    displayThumbnailPlaceholder: ({ projectType }): boolean =>
      qz_main.atelionController?.selectedAtelion?.id === 'trash' && ['designfile', 'powerup', 'designembed'].includes(projectType),
  },
) {
  /** The editors keep these in the project's XML, which is `data` for a file of this machine. */
  declare sizeType?: string;
  declare origWidth?: number;
  declare origHeight?: number;
  declare autoResize?: boolean;
  declare published?: boolean;
  declare data?: string;
  declare packOrder?: string;
  /** What co-editors have done to the list of pages since it was saved. */
  declare unsaved?: Unsaved;
  /** The pages whose pictures were never taken anew after their last change. */
  declare outdatedPictures?: string[];
}

const companions: { [drawingType: string]: () => string } = {
  sitemap: QZ_Global.sitemapURL,
  styleguide: QZ_Global.styleguideURL,
  pairloom: QZ_Global.pairloomURL,
  glossmark: QZ_Global.glossmarkURL,
};

type Viewed = Pick<QZ_Project, 'projectType' | 'drawingType' | 'category' | 'publicURL'>;

function viewURL({ projectType, drawingType, category, publicURL }: Viewed): string {
  if (projectType === 'pinpage') {
    const pinned = qz_main.atelionController?.selectedAtelion?.projects?.find(({ id }) => id === category);
    return pinned ? viewURL(pinned) : '';
  }
  // One that a power-up has given is a whole address.
  if (projectType === 'powerup' || projectType === 'powerupproject')
    return !publicURL || URL.canParse(publicURL) ? publicURL : `${QZ_Global.serverURL()}view/${publicURL}`;
  const view = views[projectType === 'uidrawing' && drawingType === 'mindcove' ? 'board' : projectType];
  return view ? QZ_Global.serverURL() + view[urlRewrite() ? 'short' : 'page'] + publicURL : '';
}

const views: { [kind: string]: { short: string; page: string } } = {
  uidrawing: { short: 'view/', page: 'view.jsp?id=' },
  board: { short: 'iview/', page: 'mindcove-view.jsp?id=' },
  designfile: { short: 'file/', page: 'atelionview.jsp?fileid=' },
  designembed: { short: 'embed/', page: 'atelionembed.jsp?embedid=' },
};

type Described = Pick<QZ_Project, 'projectType' | 'drawingType' | 'category' | 'powerupId'>;
type Kind = { label: string; picture: string; icon: string };

const kindOf = (project: Described) => kinds[project.projectType]?.(project);

const powerup = ({ powerupId }: Described): Kind => ({
  label: 'Powerup',
  picture: `images/dash/pinmodal/thumbs/${powerupId}.png`,
  icon: 'ico-gleam',
});

const kinds: { [projectType: string]: (project: Described) => Kind } = {
  uidrawing: ({ drawingType }) => ({ ...editorOf(drawingType), icon: 'ico-box2' }),
  pinpage: ({ drawingType }) => ({ ...editorOf(drawingType), icon: 'ico-bookmarkoutline' }),
  designfile: ({ category }) => ({
    label: 'File',
    picture: 'images/dash/importfiles/files.png',
    icon: fileIcons[category] ?? 'ico-filetype',
  }),
  designembed: ({ category }) => ({
    label: 'Embed',
    picture:
      qz_main.atelionController?.atelionViewMode === 'list' ? `images/designembed/${category}.png` : 'images/dash/importfiles/embeds.png',
    icon: 'ico-diamond',
  }),
  powerup,
  powerupproject: powerup,
  app: ({ drawingType }) => ({
    label: drawingType.charAt(0).toUpperCase() + drawingType.slice(1),
    picture: `images/dash/apps/thumbs/${drawingType}.png`,
    icon: 'ico-box2',
  }),
};

const editors: { [drawingType: string]: { label: string; picture: string } } = {
  designer: { label: 'Design', picture: 'images/dash/dashmenu/designer.png' },
  flow: { label: 'Flow', picture: 'images/dash/dashmenu/flows.png' },
  mindcove: { label: 'Mindcove', picture: 'images/dash/dashmenu/mindcove.png' },
  doc: { label: 'Doc', picture: 'images/dash/dashmenu/docs.png' },
};
const editorOf = (drawingType: string) => editors[drawingType] ?? { label: 'Wireframe', picture: 'images/dash/dashmenu/wireframe.png' };

const fileIcons: { [category: string]: string } = { image: 'ico-image2', pdf: 'ico-adobe', video: 'ico-video', audio: 'ico-video' };

const listingIcons: { [projectType: string]: string } = {
  powerup: 'ico-gleam',
  uidrawing: 'ico-box2',
  designfile: 'ico-cloud-upload',
  designembed: 'ico-diamond',
};
