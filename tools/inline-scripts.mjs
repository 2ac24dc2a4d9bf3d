import { build } from 'vite';

/**
 * Replaces each `<script data-inline>` of the page by a classic script that holds everything the element
 * imports, so that it runs at once and needs no other file.
 * @returns {import('vite').Plugin}
 */
export function inlineScripts() {
  return {
    name: 'vesk-inline-scripts',
    transformIndexHtml: {
      order: 'pre',
      async handler(html) {
        const scripts = [...html.matchAll(/<script data-inline>(.*?)<\/script>/gs)];
        const bundled = await Promise.all(scripts.map(([, source = '']) => bundle(source)));
        return scripts.reduce(
          (page, [element], index) =>
            page.replace(element, () => `<script>${bundled[index]}</script>`),
          html,
        );
      },
    },
  };
}

/** @param {string} source */
async function bundle(source) {
  const entry = 'virtual:inline-script';
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins: [
      {
        name: 'vesk-inline-script-source',
        resolveId: (id) => (id === entry ? id : undefined),
        load: (id) => (id === entry ? source : undefined),
      },
    ],
    build: {
      write: false,
      modulePreload: false,
      rolldownOptions: { input: entry, output: { format: 'iife' } },
    },
  });
  const chunk = 'output' in result ? result.output[0] : undefined;
  if (!chunk) throw new Error('A script of the start page gave no code.');
  return chunk.code.trim().replaceAll('</script', '<\\/script');
}
