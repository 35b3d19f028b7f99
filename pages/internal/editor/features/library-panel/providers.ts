import type { LibraryProvider } from '../../components/library/LibraryProvider.ts';

type Loading = () => Promise<{ readonly library: unknown }>;

/** What can fill the library panel, by the names that frames give. Each loads when a frame first opens the panel with it. */
const providers: Readonly<Record<string, Loading>> = {
  design: () => import('../../powerups/design/library.ts'),
  diagram: () => import('../../components/sections/diagram-library.ts'),
  videomaker: () => import('../../powerups/video/library.ts'),
  floorplan: () => import('../../powerups/floor-plan/library.ts'),
  wireframelite: () => import('../../components/sections/designs/wireframe-library.ts'),
  wireframe: () => import('../../powerups/wireframe/library.ts'),
};

/** The providers that this window has used. */
const loaded: Record<string, LibraryProvider> = {};

/** Loads the library provider of that name; undefined for a name that no provider has. Rejects when its code does not load. */
export async function ensureProvider(name: string): Promise<LibraryProvider | undefined> {
  const load = Object.hasOwn(providers, name) ? providers[name] : undefined;
  if (load && !loaded[name]) loaded[name] = (await load()).library as LibraryProvider;
  return loaded[name];
}
