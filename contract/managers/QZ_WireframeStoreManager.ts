import { z } from 'zod';
import type { DBComponentRecord, SiteMapTemplateRecord, StoreItemRecord } from '../records/SavedComponentRecord.ts';
import type { SkillRecord } from '../records/SkillRecord.ts';
import { type Calls, call, count, flag, id, jsonOf, longText, text, unread, user } from '../shapes.ts';
import { longestSkillInstructions, type OutputType, skillTabs } from '../skills.ts';

export interface ThemeItem {
  id: string;
  name: string;
}

const entry = z.object({ name: z.string().trim().min(1).max(200), type: text, description: text.default(''), modeType: text.default('') });
const openProject = z.object({ id: text.nullable() }).nullable();

const skillSettings = z.looseObject({
  text: text.optional(),
  systemPrompt: z.string().max(longestSkillInstructions).optional(),
  placeholderText: text.optional(),
  outputType: text.optional(),
  skillType: z.enum(['write', 'read']).optional(),
});

const skill = z.object({
  /** Missing for a new skill. */
  id: id.optional(),
  name: z.string().trim().min(1).max(200),
  description: text.default(''),
  tags: text.default(''),
  /** The category; if it is empty, it follows from what the skill makes. */
  category: text.default(''),
  configJson: jsonOf(skillSettings).meta({ examples: ['{}'] }),
  titleIcon: text.default(''),
  isOffered: flag.default(false),
  /** Only staff decide on it. */
  approved: flag.default(false),
});
export type SkillFields = z.input<typeof skill>;
export type GivenSkill = z.output<typeof skill>;

/** What a list of skills shows. `outputTypes` leaves only skills that make one of them; a search looks in all categories. */
const skillListing = z.object({
  tab: z.enum(skillTabs),
  category: text.default(''),
  outputTypes: z.array(text).max(100).default([]),
  searchText: text.default(''),
});
export type SkillListing = z.output<typeof skillListing>;

export const QZ_WireframeStoreManager = {
  /** The stored designs of a kind of component. */
  listThemeComponents: call({ type: text }).answers<ThemeItem[]>(),
  /** A theme or a template of the store; null for an unknown id. */
  loadDBComponent: call(
    { id: text },
    { project: openProject },
    { isFile: flag },
    { flag: unread<boolean>().optional() },
  ).answers<DBComponentRecord | null>(),
  /** Gives a project the pictures and fonts of components that were copied in another project of the user. */
  loadCopiedComponents: call({ user }, { data: longText }, { project: openProject }).answers<DBComponentRecord>(),

  /** One page. The order "ideamode" lists the templates of boards. Without `approved`: what waits for review, for staff all of it. */
  getTemplatesByOrder: call(
    { category: text },
    { order: text },
    { username: unread<string>() },
    { approved: flag },
    { start: count },
    { count: count.max(200) },
    { searching: flag },
    { searchText: text },
    { itemType: z.enum(['template', 'uipack']) },
  ).answers<StoreItemRecord[]>(),
  /** One page of the site maps that a wireframe can start from. */
  getSiteMapTemplates: call(
    { start: count },
    { count: count.max(200) },
    { searching: flag },
    { searchText: text },
    { itemType: z.literal('template') },
  ).answers<SiteMapTemplateRecord[]>(),
  getStoreFeaturedPacks: call({ user }).answers<StoreItemRecord[]>(),
  /** The store's entry of a pack that the user may change. */
  getPackEntry: call({ user }, { packId: id }).answers<StoreItemRecord | null>(),
  /** Whether the user looks after the store. */
  isStoreStaff: call({ user }).answers<boolean>(),

  /** Offers a pack for review, or changes its entry. Answers the id of the entry. */
  shareUIPack: call({ user }, { packId: id }, { entry }).answers<string>(),
  /** Offers components as a template for review. Answers its id. */
  addTemplate: call({ user }, { entry }, { data: longText }).answers<string>(),
  /** Only staff may. */
  updateTemplate: call({ user }, { item: z.object({ id, name: entry.shape.name, type: text, approved: flag, featured: flag }) }).answers(),
  /** Staff may, and the one who has offered the template. */
  deleteTemplate: call({ user }, { item: z.object({ id }) }).answers(),
  /** Withdraws a pack; false unless the user has made it or owns its team. */
  deleteTemplateStore: call({ user }, { packId: id }).answers<boolean>(),

  /** What skills can make, by the keys that they name it by. */
  getSkillOutputTypes: call({ user }).answers<Record<string, OutputType>>(),
  /** Whether the user looks after the public skills. */
  isRecipeAdmin: call({ user }).answers<boolean>(),
  /** One page of skills, without their settings. */
  listAIPromptBoxTemplates: call({ user }, { listing: skillListing }, { start: count }, { count: count.max(200) }).answers<SkillRecord[]>(),
  /** Null for one that is gone, or that the user may not see. */
  getAIPromptBoxTemplateByID: call({ id }, { user }).answers<SkillRecord | null>(),
  /** The public library begins with what people apply most. That of its author does not count. */
  countSkillUse: call({ id }, { user }).answers(),
  /** Saves a skill for the team of the project that is open, if the user edits that. */
  saveAIPromptBoxTemplate: call({ skill }, { user }, { project: openProject }).answers<SkillRecord>(),
  deleteAIPromptBoxTemplate: call({ id }, { user }).answers<boolean>(),
};
export type QZ_WireframeStoreManager = Calls<typeof QZ_WireframeStoreManager>;
