import type { AutomationCall } from './automations/calls.ts';
import type { BrandAction } from './brand-kit-calls.ts';
import type { QZ_AccountManager } from './managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from './managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from './managers/QZ_AtelionShareManager.ts';
import type { QZ_BuildFileModeManager } from './managers/QZ_BuildFileModeManager.ts';
import type { QZ_DesignEmbedManager } from './managers/QZ_DesignEmbedManager.ts';
import type { QZ_DesignFileManager } from './managers/QZ_DesignFileManager.ts';
import type { QZ_FeedbackManager } from './managers/QZ_FeedbackManager.ts';
import type { QZ_ImageManager } from './managers/QZ_ImageManager.ts';
import type { QZ_LabelManager } from './managers/QZ_LabelManager.ts';
import type { QZ_PackManager } from './managers/QZ_PackManager.ts';
import type { QZ_PowerupManager } from './managers/QZ_PowerupManager.ts';
import type { QZ_ProjectManager } from './managers/QZ_ProjectManager.ts';
import type { QZ_RevisionManager } from './managers/QZ_RevisionManager.ts';
import type { QZ_SiteMapManager } from './managers/QZ_SiteMapManager.ts';
import type { QZ_TeamManager } from './managers/QZ_TeamManager.ts';
import type { QZ_ThirdPartyManager } from './managers/QZ_ThirdPartyManager.ts';
import type { QZ_UserManager } from './managers/QZ_UserManager.ts';
import type { QZ_WireframeStoreManager } from './managers/QZ_WireframeStoreManager.ts';
import type { QZ_WorkflowManager } from './managers/QZ_WorkflowManager.ts';
import type { TeamAction } from './team-templates.ts';

interface Managers {
  QZ_AccountManager: QZ_AccountManager;
  QZ_AtelionManager: QZ_AtelionManager;
  QZ_AtelionShareManager: QZ_AtelionShareManager;
  QZ_BuildFileModeManager: QZ_BuildFileModeManager;
  QZ_DesignEmbedManager: QZ_DesignEmbedManager;
  QZ_DesignFileManager: QZ_DesignFileManager;
  QZ_FeedbackManager: QZ_FeedbackManager;
  QZ_ImageManager: QZ_ImageManager;
  QZ_LabelManager: QZ_LabelManager;
  QZ_PackManager: QZ_PackManager;
  QZ_PowerupManager: QZ_PowerupManager;
  QZ_ProjectManager: QZ_ProjectManager;
  QZ_RevisionManager: QZ_RevisionManager;
  QZ_SiteMapManager: QZ_SiteMapManager;
  QZ_TeamManager: QZ_TeamManager;
  QZ_ThirdPartyManager: QZ_ThirdPartyManager;
  QZ_UserManager: QZ_UserManager;
  QZ_WireframeStoreManager: QZ_WireframeStoreManager;
  QZ_WorkflowManager: QZ_WorkflowManager;
}

const members = ['addCollaborator'] as const;

/** How the names of calls begin that change nothing, or only what a window notes by itself: the next board need not wait for that. */
const reading =
  /^(get|list|find|detect|load|search|count|check|is|suggest|export|download|setLastBoard|addUserLog|addActivity|addSecureKeyHash)(?![a-z])/;

/** A window that closes waits for such a call: its user takes for done what they have deleted, moved, named or ordered. */
export const changesSomething = (name: string): boolean => !reading.test(name);

/**
 * The calls that store what somebody has typed, a name or a note: once one has succeeded, the window needs no copy of these words. Of any
 * other call it keeps them. Whole pages are not among them, as they hold more than what was just typed: the project tells of that.
 */
const storing: { readonly [Manager in keyof Managers]: readonly (keyof Managers[Manager])[] } = {
  QZ_AccountManager: ['contactCustomerSupport', 'changeProfileName', 'changeID', 'saveSSOSettings'],
  QZ_AtelionManager: ['create', 'renameAtelion', 'updateSpaceSections', 'changeOwner', 'updatePublic'],
  QZ_AtelionShareManager: [...members, 'sendSpaceInvite'],
  QZ_BuildFileModeManager: ['createFile', 'saveData', 'renameFile'],
  QZ_DesignEmbedManager: ['create'],
  QZ_DesignFileManager: ['updateOptions', 'updateNotes', 'updateVersionTitle', 'saveComments', 'saveReplyComments', 'updateComment'],
  QZ_FeedbackManager: ['addFeedback', 'updateFeedback', 'addPinEntry', 'addPin'],
  QZ_ImageManager: ['renameImage'],
  QZ_LabelManager: ['add', 'update'],
  QZ_PackManager: ['createPack', 'updatePack', 'cloneUIPack', 'saveComponent', 'updateComponentDetails', 'saveFilter'],
  QZ_PowerupManager: ['savePowerup', 'putStoreData', 'putStorePublicData', 'sendEmail'],
  QZ_ProjectManager: [
    ...members,
    ...(['create', 'rename', 'updateCategory', 'saveDocs', 'saveDocTemplate', 'sendInvite', 'copyProject'] as const),
    ...(['updateProjectPublic', 'savePublicLink'] as const),
  ],
  QZ_RevisionManager: ['addRevision', 'changeRevisionNote'],
  QZ_SiteMapManager: ['updateNode_data'],
  QZ_TeamManager: ['addMember'],
  QZ_ThirdPartyManager: ['putConfigurationData'],
  QZ_UserManager: ['sendInvite'],
  QZ_WireframeStoreManager: ['shareUIPack', 'addTemplate', 'updateTemplate', 'saveAIPromptBoxTemplate'],
  QZ_WorkflowManager: ['createDefaultBoards', 'createBoard', 'editBoard'],
};

/** The same of what is posted as JSON, by the last folder of its address. */
const posted: { readonly [Folder in string]?: readonly (AutomationCall | BrandAction | TeamAction)[] } = {
  automations: ['save', 'savetemplate', 'connect'],
  brandkits: ['save'],
  team: ['save'],
};

const all: Readonly<Partial<Record<string, readonly string[]>>> = { ...storing, ...posted };

/** `place` is a manager, or the folder of an address. */
export const storesWords = (place: string, name: string): boolean => all[place]?.includes(name) ?? false;

/**
 * The calls that store an order, or a label with all its projects, as a whole. The later one is right: sent while the one before is still on
 * its way, it may arrive first, and be undone by that.
 */
const wholes: { readonly [Manager in keyof Managers]?: readonly (keyof Managers[Manager])[] } = {
  QZ_AtelionManager: ['updateAtelionSort', 'updateProjectSort'],
  QZ_DesignFileManager: ['updateVersionSortingOrder'],
  QZ_LabelManager: ['add', 'update', 'updateLabels', 'deleteLabel'],
  QZ_PowerupManager: ['updatePowerupSortorder', 'updateScreenshotSortorder'],
  QZ_ProjectManager: ['updateCategory'],
};

export const storesWhole = (manager: string, name: string): boolean =>
  (wholes as Readonly<Partial<Record<string, readonly string[]>>>)[manager]?.includes(name) ?? false;
