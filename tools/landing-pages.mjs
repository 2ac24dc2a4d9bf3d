import { landingPage } from '../hosts/site/pages.ts';

/**
 * Lets the development server show the site's landing pages, to which a visitor of "/" is sent.
 * @returns {import('vite').Plugin}
 */
export function landingPages() {
  return {
    name: 'vesk-landing-pages',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const page = landingPage((request.url ?? '').replace(/^\/|\?.*$/g, ''));
        if (page) response.setHeader('content-type', 'text/html; charset=utf-8').end(page);
        else next();
      });
    },
  };
}
