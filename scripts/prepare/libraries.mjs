import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { delimiter, dirname, join } from 'node:path';

import { readJson, root } from '../project.mjs';
import { canInstallPackages, installPackages } from './debian.mjs';
import { failureOf, step, stop } from './step.mjs';

const COMPILERS = ['python3', 'make', 'g++'];

/** Runs `npm ci` when the installed packages do not match package-lock.json. */
export async function installLibraries() {
  if (!librariesAreCurrent()) {
    // Install scripts run in the next step, so that a missing compiler does not cause a second download.
    await step('Installing the libraries', npm('ci', '--include=dev', '--ignore-scripts'));
  }
  if (!databaseLoads()) await installDatabase();
}

function librariesAreCurrent() {
  const installedList = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installedList)) return false;
  const installed = readJson(installedList).packages;
  const { '': _project, ...wanted } = readJson(join(root, 'package-lock.json')).packages;
  return Object.entries(wanted).every(([path, { version, integrity, optional, devOptional }]) => {
    const found = installed[path];
    if (!found) return Boolean(optional || devOptional); // made for another system
    return found.version === version && found.integrity === integrity;
  });
}

/** The native addon is missing after an interrupted installation and cannot be loaded by another version of Node. */
function databaseLoads() {
  const addon = join(root, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node');
  if (!existsSync(addon)) return false;
  try {
    createRequire(import.meta.url)(addon);
    return true;
  } catch {
    return false;
  }
}

async function installDatabase() {
  // Downloads a prebuilt binary if there is one, and compiles otherwise.
  const install = [
    'Installing the database (up to two minutes)',
    npm('rebuild', 'better-sqlite3', '--ignore-scripts=false'),
    compilerSettings(),
  ];
  const missing = COMPILERS.filter((name) => !isOnPath(name));
  if (missing.length > 0) {
    if (!(await failureOf(...install))) return;
    if (!canInstallPackages())
      stop(`The database has to be compiled here: please install ${missing.join(', ')}.`);
    await installPackages(...missing);
  }
  await step(...install);
}

/** Compiles with the header files of the installed Node if it has them, which saves a download. */
function compilerSettings() {
  const prefix = dirname(dirname(process.execPath));
  const found = existsSync(join(prefix, 'include/node/node.h'));
  return { JOBS: 'max', ...(found && { npm_config_nodedir: prefix }) };
}

const isOnPath = (name) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, name)));

/** npm passes its own path to the scripts that it runs. */
const npm = (...args) =>
  process.env.npm_execpath ? [process.execPath, process.env.npm_execpath, ...args] : ['npm', ...args];
