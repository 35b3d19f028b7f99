import { Refusal } from '../../Refusal.ts';

/** The service may be reached at another address tomorrow, and no picture is fetched from anywhere else. */
export function skillIconPath(icon: string): string {
  const path = icon.replace(/^https?:\/\/[^/]+\/files\//, '');
  if (path && !/^(app\/lattico|recipes|skills)(\/[\w-][\w.-]*)+$/.test(path))
    throw new Refusal('This icon is not one of Quazel’s pictures.');
  return path;
}
