const forCode = /mono|code|courier|consol|menlo/i;

const plain = (family: string) => family.toLowerCase().replaceAll(/[ _-]/g, '');

/** The families of the directory that a site is written in, but for those of its code. */
export function fontsOfSite(names: readonly string[], directory: readonly string[]): string[] {
  const known = new Map(directory.map((family) => [plain(family), family]));
  return names.filter((name) => !forCode.test(name)).flatMap((name) => known.get(plain(name)) ?? []);
}
