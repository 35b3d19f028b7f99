import { type RoomType, U } from '#contract/powerups/floor-plan.ts';

/** The colours of a theme. Stamps take theirs from it too. */
export interface FloorPlanTheme {
  readonly bg: string;
  readonly wall: string;
  /** Names of rooms, and free labels. */
  readonly label: string;
  /** Measures, leader lines, and the edges of plates that stand outside. */
  readonly dim: string;
  readonly body: string;
  readonly detail: string;
  readonly glass: string;
  readonly plant: string;
  readonly line: string;
  /** The lines by which one draws. */
  readonly grid: string;
  /** How thick walls are, in grid units. */
  readonly thick: number;
  /** Names of rooms are in capitals. */
  readonly upper?: true;
  /** The floor of a room; without it, rooms have none. */
  readonly floor?: (type: RoomType) => string;
}

export const FLOOR_PLAN_THEMES = {
  soft: {
    bg: '#ffffff',
    wall: '#4b5563',
    label: '#1f2937',
    dim: '#6b7280',
    grid: '#eef0f3',
    thick: 0.4,
    body: '#ffffff',
    detail: '#e5e7eb',
    glass: '#cfe6f8',
    plant: '#a9d6a0',
    line: '#6b7280',
    floor: ({ color }) => color,
  },
  blueprint: {
    bg: '#1d4a80',
    wall: '#eaf2ff',
    label: '#ffffff',
    dim: '#bcd4f3',
    grid: '#2a578e',
    thick: 0.4,
    body: '#285890',
    detail: '#3a6ca6',
    glass: '#6c9fd4',
    plant: '#4a83b5',
    line: '#dce9fb',
    upper: true,
  },
  marker: {
    bg: '#fffdf6',
    wall: '#16181d',
    label: '#16181d',
    dim: '#4b5563',
    grid: '#f1ede1',
    thick: 0.5,
    body: '#ffffff',
    detail: '#fde38a',
    glass: '#9ccbfa',
    plant: '#8ddf9f',
    line: '#16181d',
    floor: ({ color }) => color,
  },
} satisfies Record<string, FloorPlanTheme>;

export type ThemeName = keyof typeof FLOOR_PLAN_THEMES;

export const themeOf = (name: string): FloorPlanTheme =>
  Object.hasOwn(FLOOR_PLAN_THEMES, name) ? FLOOR_PLAN_THEMES[name as ThemeName] : FLOOR_PLAN_THEMES.soft;

/** How large letters are, against the usual size. */
export const FONT_SCALES: Readonly<Record<string, number>> = { s: 0.8, m: 1, l: 1.3, xl: 1.7 };

/** What a plan is drawn with besides its document. */
export interface FloorPlanLook {
  readonly theme: string;
  readonly showDims: boolean;
  readonly units: string;
  readonly fontScale: string;
  /** The font that a new plan has is narrower than most. */
  readonly isNarrow?: boolean;
}

/** The font size of a plan in pixels. */
export const fontSizeOf = ({ fontScale }: FloorPlanLook): number =>
  13 * (Object.hasOwn(FONT_SCALES, fontScale) ? (FONT_SCALES[fontScale] ?? 1) : 1);

export const wallWidth = (look: FloorPlanLook): number => themeOf(look.theme).thick * U;
