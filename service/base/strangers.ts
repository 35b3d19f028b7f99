interface Group {
  /** How often a network may ask for each of them within a minute. */
  readonly most: number;
  readonly why: string;
  readonly names: readonly string[];
}

/**
 * All that somebody without an account reaches of a service for many computers: what does not stand here is closed to them, whatever its
 * right says. Members have no such share.
 */
const groups: readonly Group[] = [
  {
    most: 60,
    why: 'Nobody needs them often.',
    names: [
      'GET /address',
      'GET /call/api/automations/signedin',
      'GET /call/api/mcpcatalog/wireframe',
      'GET /call/api/push/key',
      'GET /certificate',
      'GET /files/app/lattico/fileexport/:name',
      'GET /newaddress',
      'GET /oembed',
      'GET /oiembed',
      'GET /outbox',
      'GET /safeurlcheck.jsp',
      'GET /webfonts/v1/webfonts',
      'POST /address',
      'POST /call/api/prototypelite/export/code',
      'POST /call/api/push/rotate',
      'POST /call/api/shapevectorsearch',
      'POST /forgotPassword.jsp',
      'POST /recovery',
      'QZ_ExportManager.exportAsWire',
      'QZ_FeedbackManager.addFeedback',
      'QZ_ImageManager.listArtwork',
      'QZ_WireframeStoreManager.listThemeComponents',
      'QZ_WireframeStoreManager.loadDBComponent',
    ],
  },
  {
    most: 12_000,
    why: 'A page asks for all that it consists of at once, and many visitors may sit in one office. These are files.',
    names: [
      'GET /assets/:name',
      'GET /favicon.ico',
      'GET /images/common-editor/QZ_DownloadFile_ID/:name',
      'GET /images/integration/connectors/:file',
      'GET /pdf/:folder/:file',
      'GET /userProfileImage.jsp',
      'GET /webfonts/css',
      'GET /webfonts/faces',
      'GET /webfonts/files/:font/:file',
      'GET /call/api/tiles/:z/:x/:y',
      'GET /powerup/:installationid/*',
      'GET /artifact/:cid/:file',
      'GET /artifact-lib/:id/:version/:file',
      'GET /prototype/:cid/:version/:file',
      'GET /files/app/images/mindcove/components/imagecomp/placeholder.jpg',
      'GET /files/app/lattico/company/:company/projects/:projectId/*',
      'GET /files/app/lattico/coverarts/:folder/:file',
      'GET /files/app/lattico/dbcomponents/thumbnails/:file',
      'GET /files/app/lattico/floorplan/manifest/manifest.json',
      'GET /files/app/lattico/floorplan/stamps/:file',
      'GET /files/app/lattico/floorplan/templates/:file',
      'GET /files/app/lattico/floorplan/thumbs/:file',
      'GET /files/app/lattico/illustrations/:pack/:file',
      'GET /files/app/lattico/powerups/assets/:id/*',
      'GET /files/app/lattico/shapes/:pack/:file',
      'GET /files/app/lattico/store/starting/:id',
      'GET /files/app/lattico/svg/:pack/:file',
      'GET /files/artifactcovers/:id/:name',
      'GET /files/outside',
      'GET /files/promptpictures/:key/:name',
      'GET /files/recipes/:id',
      'GET /files/skills/:id',
    ],
  },
  {
    most: 1200,
    why: 'Visitors of a public link go from page to page.',
    names: [
      'GET /view.jsp',
      'GET /mindcove-view.jsp',
      'GET /embed.jsp',
      'GET /atelionview.jsp',
      'GET /atelionembed.jsp',
      'GET /board/*',
      'GET /wire/*',
      'GET /editor.jsp',
      'GET /mindcove-editor.jsp',
      'GET /file/*',
      'GET /embed/*',
      'GET /view/*',
      'GET /iview/*',
      'GET /get/embed/*',
      'GET /get/iembed/*',
      'GET /mobile/embed.jsp',
      'GET /mobile/iembed.jsp',
      'GET /space/*',
      'GET /embedded/:ticket',
      'GET /files/embeds/:projectId',
      'GET /media-url',
      'GET /call/api/maptoken',
      'GET /call/api/tiles',
      'POST /embedded',
      'POST /unlock',
      'GET /embedpass.jsp',
      'GET /call/api/places',
      'POST /call/api/regions',
      'QZ_DesignEmbedManager.getDesignEmbed',
      'QZ_DesignFileManager.getDesignFile',
      'QZ_FeedbackManager.findForgedEntries',
      'QZ_FeedbackManager.getSuggestedDesign',
      'QZ_FeedbackManager.listAll',
      'QZ_FeedbackManager.listByPage',
      'QZ_PackManager.loadSymbols',
      'QZ_PowerupManager.getStoreData',
      'QZ_PowerupManager.listInstalledPowerups',
      'QZ_ProjectManager.getCommentData',
      'QZ_ProjectManager.getDocs',
      'QZ_ProjectManager.getOrphanedPages',
      'QZ_ProjectManager.getPageData',
      'QZ_ProjectManager.getProjectInfoData',
      'QZ_WorkflowManager.listBoards',
    ],
  },
  {
    most: 1200,
    why: 'A whole office or class joins, or signs in, on the same morning. Whoever guesses is stopped before.',
    names: [
      'GET /about',
      'GET /',
      'GET /invitation',
      'GET /join',
      'POST /join',
      'GET /confirm',
      'GET /password',
      'GET /signup',
      'POST /checkFirstLogin.jsp',
      'POST /confirm',
      'POST /password',
      'POST /signup',
      'QZ_Authentication.addSecureKeyHash',
      'QZ_Authentication.checkUser',
      'QZ_Authentication.checkUserDesktop',
      'QZ_Authentication.listProviders',
      'QZ_Authentication.beginProviderSignIn',
      'QZ_Authentication.checkProviderToken',
      'QZ_Authentication.send2faOTP',
      'QZ_Authentication.verifyOTP',
    ],
  },
  {
    most: 1200,
    why: "A member's browser, agent or identity provider comes with a key of its own.",
    names: [
      'POST /clips/state',
      'POST /clips/part',
      'POST /clips/add',
      'POST /clips/open',
      'POST /call/api/automations/agentwork',
      'GET /scim/v2/ServiceProviderConfig',
      'GET /scim/v2/ResourceTypes',
      'GET /scim/v2/ResourceTypes/:id',
      'GET /scim/v2/Schemas',
      'GET /scim/v2/Schemas/:id',
      'GET /scim/v2/Users',
      'POST /scim/v2/Users',
      'GET /scim/v2/Users/:id',
      'PUT /scim/v2/Users/:id',
      'PATCH /scim/v2/Users/:id',
      'DELETE /scim/v2/Users/:id',
    ],
  },
];

const shares = new Map(groups.flatMap(({ most, names }) => names.map((name) => [name, most] as const)));

/** How many requests of this name a network may send within a minute. */
export const requestLimitOf = (name: string): number => shares.get(name) ?? 0;

/** The names of the requests that are open to strangers. */
export const openToStrangers: readonly string[] = [...shares.keys()];

/**
 * The most wrong guesses of a network's strangers within ten minutes, at all accounts: a class may sit there, of whom each is wrong twice.
 */
export const mostWrongGuesses = 60;
/** The most refused requests within a minute, of all that needs an account, or does not exist. */
export const mostRefusals = 6000;
/**
 * The most connections within a minute to the rooms, notices and meetings of members. A client that does not sign in is cut off before the
 * next.
 */
export const mostSockets = 600;
/** The most lines that are open at a time to visitors of public links, who hear there what is saved. */
export const mostVisitors = { ofNetwork: 500, ofAll: 5000 };
