// `npm start` serves the application on this computer, `npm run desktop` opens it in a window of its own,
// `npm run bench` measures it.
import { buildApplication, installPackages } from './prepare.mjs';

installPackages();
if (!buildApplication()) {
  console.error('The application could not be built: see the lines above.');
  process.exit(1);
}
const [program = 'site'] = process.argv.slice(2);
await import(new URL(`../build/hosts/${program}.js`, import.meta.url).href);
