/** The content security policy of our pages: scripts come only from their own host; the outside world may be shown and spoken to, not run. */
export const pagePolicy = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  ...['img-src', 'font-src', 'media-src', 'connect-src', 'frame-src'].map((kind) => `${kind} * data: blob:`),
  // Libraries make workers of their own code, as for a compressed model.
  "worker-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'self'",
].join('; ');
