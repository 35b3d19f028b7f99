import { z } from 'zod';
import { name } from './limits.ts';

const widgets = [
  'title',
  'text',
  'link',
  'text field',
  'text area',
  'dropdown',
  'date',
  'number',
  'checkbox',
  'radio buttons',
  'switch',
  'slider',
  'button',
  'second button',
  'search',
  'picture',
  'table',
  'list',
  'cards',
  'chart',
  'line chart',
  'pie chart',
  'icon',
] as const;
export type ScreenWidget = (typeof widgets)[number];

/** A screen of an application as a model describes it: its sections from the top, each with rows of widgets from left to right. */
export const screen = z.object({
  title: z.string(),
  device: z.enum(['mobile', 'desktop']),
  menu: z.array(name),
  sections: z
    .array(
      z.object({
        rows: z.array(
          z
            .array(
              z.object({
                widget: z.enum(widgets),
                text: z.string(),
                items: z.array(z.string().describe('of a chart "Monday: 12", of a table its rows "Ada | London"')),
              }),
            )
            .min(1),
        ),
      }),
    )
    .min(1),
});

export type ScreenAnswer = z.output<typeof screen>;
