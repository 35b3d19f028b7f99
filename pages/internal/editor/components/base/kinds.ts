import type { QZ_Component } from './QZ_Component.ts';

export interface Kind {
  Component: new () => QZ_Component;
}

const files = import.meta.glob<Record<string, { name: string }>>(['../QZ_*.ts', '!../*.test.ts']);
export const kindNames = Object.keys(files).map((path) => path.slice(3, -3));

/** The classes of a kind; its file loads on first use. */
export async function loadKind(name: string): Promise<Kind> {
  const classes = (await files[`../${name}.ts`]?.()) ?? {};
  if (classes[name]?.name !== name) throw new Error(`There is no kind ${name}, or the build did not keep class names`);
  return { Component: classes[name] } as never;
}
