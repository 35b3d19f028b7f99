import { z } from 'zod';
import { name } from './limits.ts';

/** The widgets that a model is offered, by their keys. The bars of a screen follow from its title and its menu. */
export const offeredWidgets = [
  'heading',
  'text',
  'link',
  'input',
  'textarea',
  'dropdown',
  'datefield',
  'search',
  'checkbox',
  'radio',
  'toggle',
  'button',
  'image',
  'icon',
  'avatar',
  'card',
  'list',
  'table',
  'tabs',
  'barchart',
  'stat',
  'divider',
  'actionbar',
  'sheet',
  'modal',
] as const;

/** The name of an icon; empty for none. */
const icon = z.string();

/** A widget by its key, the words on it, and what it lists: the values of a chart as "Monday: 12", the rows of a table as "Ada | London". */
export const widgetWords = z.object({
  widget: z.enum(offeredWidgets),
  text: z.string(),
  items: z.array(z.string().describe('of a chart "Monday: 12", of a table its rows "Ada | London"')),
  icon,
});

/** A screen of an application as a model describes it: its sections from the top, each with rows of widgets from left to right. */
export const wireframe = z.object({
  title: z.string(),
  device: z.enum(['phone', 'tablet', 'desktop']),
  menu: z.array(z.object({ text: name, icon })),
  sections: z.array(z.object({ rows: z.array(z.array(widgetWords).min(1)) })).min(1),
});

export type WireframeAnswer = z.output<typeof wireframe>;

/** What a widget says, whoever has written it. */
export interface WidgetWords {
  /** The key of the widget. */
  readonly widget: string;
  readonly text: string;
  readonly items: readonly string[];
  readonly icon?: string;
  /** The id of a picture in the project's library. */
  readonly picture?: string;
}

/** A screen as the AI is told of it: its widgets as one reads them. */
export interface ToldScreen {
  readonly title: string;
  /** The colour of what matters. */
  readonly accentColor: string;
  readonly widgets: readonly (WidgetWords & { readonly id: string; readonly color?: string })[];
}

/** What the AI changes on a screen. All else stays, also what others do meanwhile. */
export type ScreenStep =
  | ({ readonly do: 'write'; readonly id: string } & WidgetWords)
  /** The new widget goes below the widget `after`, or to the top. */
  | ({ readonly do: 'add'; readonly id: string; readonly after?: string | undefined } & WidgetWords)
  | { readonly do: 'move'; readonly id: string; readonly after?: string | undefined }
  | { readonly do: 'remove'; readonly id: string }
  /** Colours a widget, or without an id the whole screen. */
  | { readonly do: 'style'; readonly id?: string; readonly color: string }
  /** Shows a picture of the project's library. */
  | { readonly do: 'picture'; readonly id: string; readonly image: string };
