import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_AIPromptBoxTemplate } from '#common/records/catalogue.ts';
import { anyLabel, anything, type OutputType, type SkillSettings } from '#contract/skills.ts';
import type { RecentSkill, SkillHost } from './SkillHost.ts';

/** Instructions as a chat or a prompt takes them. */
export interface Skill {
  readonly id: string;
  readonly name: string;
  readonly systemPrompt: string;
  /** One that reads is about components, which the user attaches. */
  readonly skillType: 'write' | 'read';
  readonly placeholderText: string;
  readonly outputType: string;
  /** All that it keeps, for a prompt box that takes it over. */
  readonly settings?: SkillSettings & { readonly titleIcon: string };
}

/** A skill of the library with its settings. */
export interface LoadedSkill {
  readonly record: QZ_AIPromptBoxTemplate;
  readonly settings: SkillSettings;
}

/** Stored instructions may hold line breaks as they are, which JSON does not take. Throws on what is none. */
export function readSettings(configJson: unknown): SkillSettings {
  const json = typeof configJson === 'string' ? configJson : JSON.stringify(configJson);
  const settings = JSON.parse(json.replaceAll(/[\n\r\t]/g, ' '));
  if (typeof settings !== 'object' || settings === null || Array.isArray(settings)) throw new Error('These are no settings');
  return settings;
}

/** Loads a skill. Rejects with a sentence for the user, which is `gone` for a skill that is no longer there. */
export async function loadSkill(id: string, gone = 'Failed to load skill'): Promise<LoadedSkill> {
  const row = await QZ_WireframeStoreManager.getAIPromptBoxTemplateByID(id, QZ_UserSession.getUser()).catch(() => {
    throw new Error('Failed to load skill');
  });
  if (!row?.configJson) throw new Error(gone);
  try {
    return { record: new QZ_AIPromptBoxTemplate().cast({ ...row }), settings: readSettings(row.configJson) };
  } catch {
    throw new Error('Invalid skill data');
  }
}

/** The user applies a skill: the library counts it, and the editor may remember it. */
export function takeSkill(loaded: LoadedSkill, { applied, usualOutput }: Pick<SkillHost, 'applied' | 'usualOutput'>): Skill {
  QZ_WireframeStoreManager.countSkillUse(loaded.record.id ?? '', QZ_UserSession.getUser()).catch(console.warn);
  applied?.(recentOf(loaded));
  return skillOf(loaded, usualOutput);
}

const skillOf = ({ record, settings }: LoadedSkill, outputType: string): Skill => ({
  id: record.id ?? '',
  name: settings.text || record.name || 'Skill',
  systemPrompt: settings.systemPrompt ?? '',
  skillType: settings.skillType ?? 'write',
  placeholderText: settings.placeholderText ?? '',
  outputType: settings.outputType || outputType,
  settings: { ...settings, titleIcon: record.titleIcon ?? '' },
});

const recentOf = ({ record, settings }: LoadedSkill): RecentSkill => ({
  id: record.id ?? '',
  name: settings.text || record.name || 'Skill',
  description: record.description ?? '',
  skillType: settings.skillType ?? 'write',
  titleIcon: record.titleIcon ?? '',
});

export const isOwn = (submitter: string | null): boolean => submitter?.toLowerCase() === QZ_UserSession.getUser().username.toLowerCase();

let types: Promise<Readonly<Record<string, OutputType>>> | undefined;

/** Loads the output types of skills, by key; none while the service cannot be reached. */
export function loadOutputTypes(): Promise<Readonly<Record<string, OutputType>>> {
  types ??= QZ_WireframeStoreManager.getSkillOutputTypes(QZ_UserSession.getUser()).catch(() => {
    types = undefined;
    return {};
  });
  return types;
}

/** The keys of what is made in such a component. */
export const outputTypesFor = (comp: string, all: Readonly<Record<string, OutputType>>): string[] =>
  Object.keys(all).filter((key) => all[key]?.comps.includes(comp));

/** The output types as the options of a list: "anything" first, then by their names. */
export function outputTypeOptions(all: Readonly<Record<string, OutputType>>): Readonly<Record<string, string>> {
  const sorted = Object.entries(all).sort(([, one], [, other]) => one.label.localeCompare(other.label));
  return { [anything]: anyLabel, ...Object.fromEntries(sorted.map(([key, { label }]) => [key, label])) };
}
