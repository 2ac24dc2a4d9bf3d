// `npm run dev`: the application from its sources, reloaded while they are edited.
import { installPackages, run } from './prepare.mjs';

installPackages();
process.exitCode = run('vite') ? 0 : 1;
