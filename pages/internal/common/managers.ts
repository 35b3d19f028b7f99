/*
 * Calls `remote` once for each manager with its name and exports what comes back, so that callers
 * import a typed constant instead of repeating names. The interfaces are named only in type
 * positions: they are erased on compiling, and no contract module is loaded at run time because of
 * them. What reaches `remote` is the string alone, so it has to stay in step with the type beside
 * it. The calls run when this module is first evaluated, and all importers share the same values
 * from then on.
 */
import { remote } from './remote.ts';

/** Every manager of the service, typed by its interface in `contract/managers/`. */
export const QZ_AccountManager = remote<import('#contract/managers/QZ_AccountManager.ts').QZ_AccountManager>('QZ_AccountManager');
/**
 * The name stands here as constant, as interface and as string. Renaming only the constant changes
 * what importers write, while `remote` still receives the old string.
 */
export const QZ_AtelionManager = remote<import('#contract/managers/QZ_AtelionManager.ts').QZ_AtelionManager>('QZ_AtelionManager');
export const QZ_AtelionShareManager =
  remote<import('#contract/managers/QZ_AtelionShareManager.ts').QZ_AtelionShareManager>('QZ_AtelionShareManager');
export const QZ_AtelionTrackManager =
  remote<import('#contract/managers/QZ_AtelionTrackManager.ts').QZ_AtelionTrackManager>('QZ_AtelionTrackManager');
/**
 * The name has no `Manager` at its end, and the string has to keep it that way: `remote` is given
 * exactly these letters.
 */
export const QZ_Authentication = remote<import('#contract/managers/QZ_Authentication.ts').QZ_Authentication>('QZ_Authentication');
export const QZ_ClipManager = remote<import('#contract/managers/QZ_ClipManager.ts').QZ_ClipManager>('QZ_ClipManager');
export const QZ_LabelManager = remote<import('#contract/managers/QZ_LabelManager.ts').QZ_LabelManager>('QZ_LabelManager');
export const QZ_LogManager = remote<import('#contract/managers/QZ_LogManager.ts').QZ_LogManager>('QZ_LogManager');
export const QZ_LogSharedManager = remote<import('#contract/managers/QZ_LogSharedManager.ts').QZ_LogSharedManager>('QZ_LogSharedManager');
export const QZ_DashboardTemplateManager =
  remote<import('#contract/managers/QZ_DashboardTemplateManager.ts').QZ_DashboardTemplateManager>('QZ_DashboardTemplateManager');
export const QZ_DerezManager = remote<import('#contract/managers/QZ_DerezManager.ts').QZ_DerezManager>('QZ_DerezManager');
export const QZ_PackManager = remote<import('#contract/managers/QZ_PackManager.ts').QZ_PackManager>('QZ_PackManager');
export const QZ_ProjectManager = remote<import('#contract/managers/QZ_ProjectManager.ts').QZ_ProjectManager>('QZ_ProjectManager');
export const QZ_FontManager = remote<import('#contract/managers/QZ_FontManager.ts').QZ_FontManager>('QZ_FontManager');
export const QZ_ImageManager = remote<import('#contract/managers/QZ_ImageManager.ts').QZ_ImageManager>('QZ_ImageManager');
export const QZ_WireframeStoreManager =
  remote<import('#contract/managers/QZ_WireframeStoreManager.ts').QZ_WireframeStoreManager>('QZ_WireframeStoreManager');
/**
 * This has a name and an interface file of its own beside `QZ_ProjectManager`, so callers choose
 * between the two by what they import.
 */
export const QZ_ProjectManagerFlash =
  remote<import('#contract/managers/QZ_ProjectManagerFlash.ts').QZ_ProjectManagerFlash>('QZ_ProjectManagerFlash');
export const QZ_RevisionManager = remote<import('#contract/managers/QZ_RevisionManager.ts').QZ_RevisionManager>('QZ_RevisionManager');
export const QZ_SiteMapManager = remote<import('#contract/managers/QZ_SiteMapManager.ts').QZ_SiteMapManager>('QZ_SiteMapManager');
export const QZ_WorkflowManager = remote<import('#contract/managers/QZ_WorkflowManager.ts').QZ_WorkflowManager>('QZ_WorkflowManager');
/**
 * The interface comes from `QZ_WorkflowManager.ts`, which declares both workflow managers, so the
 * path differs from the name here. The string is still the manager's own: with
 * `'QZ_WorkflowManager'` copied from the path, `remote` would be given the name of the other one.
 */
export const QZ_WorkflowItemManager =
  remote<import('#contract/managers/QZ_WorkflowManager.ts').QZ_WorkflowItemManager>('QZ_WorkflowItemManager');
export const QZ_LicenseManager = remote<import('#contract/managers/QZ_LicenseManager.ts').QZ_LicenseManager>('QZ_LicenseManager');
export const QZ_TeamManager = remote<import('#contract/managers/QZ_TeamManager.ts').QZ_TeamManager>('QZ_TeamManager');
export const QZ_UserManager = remote<import('#contract/managers/QZ_UserManager.ts').QZ_UserManager>('QZ_UserManager');
export const QZ_FeedbackManager = remote<import('#contract/managers/QZ_FeedbackManager.ts').QZ_FeedbackManager>('QZ_FeedbackManager');
export const QZ_ExportManager = remote<import('#contract/managers/QZ_ExportManager.ts').QZ_ExportManager>('QZ_ExportManager');
export const QZ_ConceptBuilderManager =
  remote<import('#contract/managers/QZ_ConceptBuilderManager.ts').QZ_ConceptBuilderManager>('QZ_ConceptBuilderManager');
export const QZ_DesignFileManager =
  remote<import('#contract/managers/QZ_DesignFileManager.ts').QZ_DesignFileManager>('QZ_DesignFileManager');
export const QZ_DesignEmbedManager =
  remote<import('#contract/managers/QZ_DesignEmbedManager.ts').QZ_DesignEmbedManager>('QZ_DesignEmbedManager');
export const QZ_ThirdPartyManager =
  remote<import('#contract/managers/QZ_ThirdPartyManager.ts').QZ_ThirdPartyManager>('QZ_ThirdPartyManager');
export const QZ_BuildFileModeManager =
  remote<import('#contract/managers/QZ_BuildFileModeManager.ts').QZ_BuildFileModeManager>('QZ_BuildFileModeManager');
/**
 * A further manager needs the same three parts: the exported constant, the interface as type
 * argument, and the interface's name as string. Without the type argument, the constant would no
 * longer be tied to its contract.
 */
export const QZ_PowerupManager = remote<import('#contract/managers/QZ_PowerupManager.ts').QZ_PowerupManager>('QZ_PowerupManager');
