/*
 * Maps the icon ids stored with projects to glyphs and picks the one for a row. The icon picker
 * offers the same table, in this order, so removing an id takes the chosen icon from projects that
 * have it.
 */
import type { IconName } from '#common/icons.ts';
import { projectIconOf } from '#subjects/project-icon.ts';
import type { SlimProject } from '../records.ts';

/** The icons that a project can be given, by their stored ids. The label of each is its id in words. */
export const projectIcons: Readonly<Record<string, IconName>> = {
  brainstorm: 'bulb',
  notes: 'note',
  kanban: 'layout-kanban',
  calendar: 'calendar',
  timeline: 'history',
  gantt: 'align-left',
  swimlane: 'layout-rows',
  table: 'table',
  chart: 'chart-bar',
  'mind-map': 'hierarchy',
  'site-map': 'sitemap',
  journey: 'route',
  wireframe: 'layout',
  mobile: 'device-mobile',
  website: 'world',
  design: 'palette',
  components: 'components',
  sketch: 'scribble',
  document: 'file-text',
  checklist: 'square-check',
  code: 'code',
  pictures: 'photo',
  video: 'video',
  interview: 'microphone',
  team: 'users',
  discussion: 'messages',
  research: 'search',
  goal: 'flag',
  place: 'map-pin',
  event: 'calendar-event',
  star: 'star',
  heart: 'heart',
  energy: 'bolt',
  launch: 'send',
  gift: 'gift',
  vote: 'thumb-up',
  mood: 'mood-smile',
  deadline: 'alarm',
  mail: 'mail',
  label: 'tag',
};

/**
 * `goal` gives `flag`; an empty or unknown id gets the icon that `projectIconOf` finds. Only own
 * keys count, as a plain lookup of an id like `constructor` would find something inherited.
 */
export const rowIcon = (project: SlimProject): IconName =>
  Object.hasOwn(projectIcons, project.icon) ? (projectIcons[project.icon] as IconName) : projectIconOf(project);
