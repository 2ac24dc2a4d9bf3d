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
        const bundled = await Promise.all(scripts.map(([, source = '']) => classicScript(source)));
        return scripts.reduce(
          (page, [element], index) =>
            page.replace(element, () => `<script>${bundled[index]}</script>`),
          html,
        );
      },
    },
  };
}

/**
 * A classic script that holds everything the source imports.
 * @param {string} source
 */
export async function classicScript(source) {
  const entry = 'virtual:classic-script';
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    resolve: { tsconfigPaths: true },
    plugins: [
      {
        name: 'vesk-classic-script-source',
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
  if (!chunk) throw new Error(`This script gave no code: ${source}`);
  return chunk.code.trim().replaceAll('</script', '<\\/script');
}
