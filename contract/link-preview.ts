/** The path that describes a web page. It takes a JSON object with `url`. */
export const linkPreviewPath = '/call/api/quazel/4716052/getmeta';

export interface LinkPreview {
  /** Set when the page could not be read. */
  error?: string;
  icon?: string;
  ogTitle?: string;
  metaDesc?: string;
}

/** The hosts of the video service, whose player is shown through the service's pass-through page. */
export const videoHosts = { main: 'youtube.com', noCookie: 'youtube-nocookie.com', short: 'youtu.be' };

/** Whether a host is this domain or lies under it. */
export const isUnderDomain = (host: string, domain: string): boolean => host === domain || host.endsWith(`.${domain}`);

export const isVideoHost = (host: string): boolean => Object.values(videoHosts).some((domain) => isUnderDomain(host, domain));
