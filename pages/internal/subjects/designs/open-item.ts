/*
 * Opens a design item by its project type and loads the module that shows it only then. The keys
 * of `openers` also decide what counts as a design item.
 */
import { tellProblem } from '#common/problems.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';

const openers: Record<string, (project: QZ_Project) => Promise<void>> = {
  designfile: async (project) => (await import('./preview.ts')).openDesignFilePreview(project),
  designembed: async (project) => (await import('./embeds/DesignEmbedsController.ts')).openEmbedPreview(project),
  thirdpartyapp: async (project) => (await import('./outside/open-outside.ts')).openThirdpartyProject(project),
};

/**
 * `Object.hasOwn` keeps inherited names such as 'toString' from passing as a type.
 */
export const isDesignItem = ({ projectType }: QZ_Project): boolean => Object.hasOwn(openers, projectType);

/** Ends when its preview has closed, or its tool has been asked. */
export const openDesignItem = async (project: QZ_Project): Promise<void> => openers[project.projectType]?.(project).catch(tellProblem);
