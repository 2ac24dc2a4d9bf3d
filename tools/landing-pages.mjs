/**
 * Lets the development server show the site's landing pages, to which a visitor of "/" is sent.
 * @returns {import('vite').Plugin}
 */
export function landingPages() {
  return {
    name: 'vesk-landing-pages',
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const language = /^\/(\w\w)(\?|$)/.exec(request.url ?? '')?.[1];
        const pages = language && (await server.ssrLoadModule('/hosts/site/pages.ts'));
        const page = pages && pages.landingPage(language);
        if (page) response.setHeader('content-type', 'text/html; charset=utf-8').end(page);
        else next();
      });
    },
  };
}
