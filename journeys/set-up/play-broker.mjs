// Starts the scripted broker for whoever wants to look at the market without an account.
import { fileURLToPath } from 'node:url';

import { runnerImport } from 'vite';

const script = fileURLToPath(new URL('./scripted-broker.ts', import.meta.url));
/** @type {{ module: typeof import('./scripted-broker') }} */
const { module } = await runnerImport(script, { resolve: { tsconfigPaths: true } });
const { address, keys } = await module.startBroker({ port: Number(process.env.PORT) || 9200 });
console.warn(`VESK_BROKER=${address}\nAPI Key ID  ${keys.keyId}\nSecret Key  ${keys.secret}`);
