import { classicScript } from './inline-scripts.mjs';

/**
 * Puts the script beside the desktop shell that it writes into the page.
 * @returns {import('vite').Plugin}
 */
export function shellScript() {
  return {
    name: 'vesk-shell-script',
    applyToEnvironment: ({ name }) => name === 'hosts',
    async generateBundle() {
      const source = await classicScript(
        "import { installShell } from '/hosts/desktop/page-script'; installShell(shellFacts);",
      );
      this.emitFile({ type: 'asset', fileName: 'shell.js', source });
    },
  };
}
