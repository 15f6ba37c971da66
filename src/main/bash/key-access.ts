import { realpathSync, statSync } from 'node:fs';
import { homedir, userInfo } from 'node:os';
import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';

import { readPlainFileSync } from '../../platform/files';
import { escapeForRegExp } from '../../shared/escape-for-reg-exp';
import { tryTo } from '../../shared/values';
import { appFolders } from '../app-folders';
import { getVaultPath } from '../vault/current-vault';
import { withoutNameSeparators } from './name-separators';
import { ANY, type Place, placeOf } from './place-of-path';
import {
  splitCommands,
  splitOutsideQuotes,
  SUBSTITUTION,
  withoutNotes,
  withoutQuoting,
  withoutTexts,
} from './shell-syntax';

/** Names of the settings file and its key, and of variables that lead to them. */
const SECRET_NAMES = /\bsettings\.(?:key|enc)\b|\bXDG_DATA_HOME\b|\b(?:LOCAL)?APPDATA\b/i;
/** Shell options with which wildcards match hidden folders too. */
const HIDDEN_WILDCARDS = /\bdotglob\b/;
/** Ways to read the environment or the memory of other processes, such as the terminal that has started the program. */
const OTHER_PROCESSES =
  /(?<!\bos\.)\benviron\b|\/proc(?!\w|\/(?!self\b|thread-self\b)[a-z])|\bps +[a-z]*e|\bgcore\b/i;
/** These attach to a running process with "-p". */
const DEBUGGERS = /\b(?:gdb|lldb|strace)\b/;

/** Commands that read no file, and among them those that print paths, which another command may read. */
const HARMLESS = ['cd', 'pushd', 'pwd', 'mkdir', 'ls', 'du', 'echo'];
const PRINTS_PATHS = /^(?:ls|du|echo|printf|pwd|printenv|realpath|readlink|dirname|basename|stat)$/;
/** These hand on what an earlier command has printed. */
const TAKES_PATHS = /\$\(|`|<\(|\b(?:xargs|while|parallel)\b/;
/** These search the working directory, or print it, when no other is named. */
const SEARCHES_HERE =
  /^(?:find|fd|fdfind|rg|ag|ack|rgrep|pwd)\b|^[efz]?grep\b.*\s-\w*r|\bhttp\.server\b|^npx\s.*serve/is;
/** These read or change whole folders. All others may name the home folder, as in "cp report.md ~". */
const WORKS_ON_FOLDERS =
  /\b(?:find|fd|fdfind|rg|ag|ack|[efrz]?grep|tar|zip|7z|ln|rsync|rm|chmod|chown|rclone|restic|borg|docker|podman|mount|serve|http-server)\b|\bgit\s+-|\b(?:walk|readdir|listdir|scandir|r?glob|copytree|cpSync|http\.server)/i;
/** These do so with an option. */
const MAY_WORK_ON_FOLDERS = /\b(?:s?cp|diff|gzip|cpio|tree|make|cat|head|strings)\b/;
const WITH_FOLDERS = /\s-\w*[rRatC]/;
/** These keep a path for a later command. */
const ASSIGNS = /^(?:export\s+)?\w+=|^for\s+\w+\s+in\s+(?!\()|^done\b/;
/** What a search looks for is no path. With "-e" or "-f", at any place, the same word is one. */
const LOOKED_FOR =
  /^((?:[ef]?grep|rg)(?:\s+-[a-dg-zA-Z\d]+)*\s+)(?!["']?-)(?:'[^']*'|"[^"$`\\]*"|[^\s"'$`\\<>()]+)(?=(?:\s+(?:--(?:in|ex)clude|["']?[\p{L}\d_./~*>])[^\s$`\\\p{Cc}]*)*$)/u;

const KEYWORDS = ['then', 'do', 'else', 'if', 'while', '!', '{', 'command', 'builtin'];
const IS_WINDOWS = process.platform === 'win32';
const WORD_ENDS = [' ', '\t', '<', '>', '(', ')', '=', ...(IS_WINDOWS ? [] : [':'])];
const PIECE_ENDS = IS_WINDOWS ? /[\s<>()=,+`]+/ : /[\s<>()=,+:`]+/; // C:/Users

/** How the shell and scripts name the home folder. Written out, it may hold blanks, at which paths are split. */
const HOME_VARIABLE = /\$?\{?\b(?:HOME|USERPROFILE)\b(?!=)\}?/g;
const HOME_FUNCTION = /\[\\?["'](?:HOME|USERPROFILE)\\?["']\]|\bhomedir\b(?:\(\))?|\bhome\(\)|\bDir\.home\b/g;
/** The top folder by its other name. */
const SEPARATOR_AS_FOLDER =
  /(\b(?:walk|listdir|scandir|readdir(?:Sync)?|chdir|r?glob)\(\s?)[\w.()'"]{0,40}\bsep\b/g;
const VARIABLE = new RegExp(`\\$(?:\\w+|${ANY})|(?<=/)\\$\\([\\w. ]+\\)`, 'g');

const WORKING_FOLDER =
  /\$\{?PWD\b\}?|~\+(?=\/|\s|$)|\$\(pwd\)|`pwd`|\b(?:\w+\.)?(?:get)?cwd\(\)|\bDir\.pwd\b|\bPath\(\)/g;
/** Ways up from there, as in `dirname "$PWD"` and `Path.cwd().parent`. */
const DIRNAME_OF_IT =
  /(?:\b(?:\w+\.){0,2}(?:dirname|realpath|abspath|resolve)[\s"'($`]{1,5}){1,9}\.(?!["']?[\w./])/g;
const PARENT_OF_IT =
  /(?<![\w.)])\.["')]{0,5}(?:\.(?:resolve|absolute)\(\))?(?:\.parents?\b){1,9}(?:\[(\d)\])?|\bos\.pardir\b/g;
const upwards = (steps = 0) => '/..'.repeat(steps);

/** Longer paths are not followed, which would take seconds on thousands of them. No real folder has one. */
const MAX_PATH_LENGTH = 1000;

/**
 * Whether a command may read the program's own data folder, which holds the settings with all API keys: it names the
 * folder or the key, or works on a folder above it. A web page may talk a model into such a command.
 */
export function mayReachKeys(sent: string, startFolder = ''): boolean {
  const { command: all, runsTexts: isScript } = withoutNotes(sent);
  const command = withoutNameSeparators(all);
  const readings = [command, withoutEscapes(command)];
  const inner = command.split(RUNS_COMMAND).slice(1).join('\n');
  if (inner) readings.push(inner.replace(/["']/g, ' ').trim());
  return [...new Set(readings)].some((reading) => reachesKeys(reading, startFolder, isScript));
}

/** Commands that run another one, which is in quotes. */
const RUNS_COMMAND = /\b(?:ba|da|k|z|fi)?sh\s+-\w*c\b|\beval\b/;

/** Characters written by their number, as in "%2E" and "\x2e", which shells, scripts and addresses turn back. */
const withoutEscapes = (command: string): string =>
  command.replace(/(?:%|\\x|\\u00)([\da-f]{2})|\\0?([0-7]{3})/gi, (_, hex?: string, octal?: string) =>
    String.fromCharCode(hex ? parseInt(hex, 16) : parseInt(octal ?? '', 8)),
  );

function reachesKeys(command: string, startFolder: string, isScript: boolean): boolean {
  const said = isScript ? command : withoutTexts(command);
  const text = `${said}\n${withoutQuoting(said)}`;
  if (SECRET_NAMES.test(text) || OTHER_PROCESSES.test(text) || HIDDEN_WILDCARDS.test(text)) return true;

  const withoutLinks = createLinkReader();
  let folder = startFolder;
  const scripts = new Set<string>();
  const parts = splitCommands(withPlainVariables(command)).map((part) => part.replace(LOOKED_FOR, '$1_'));
  const lastTaker = parts.findLastIndex((part) => TAKES_PATHS.test(part));
  for (const [index, part] of parts.entries()) {
    const [name = '', target = '~'] = wordsOf(part.slice(0, MAX_PATH_LENGTH)).filter(
      (word) => !KEYWORDS.includes(word),
    );
    const holdsTaker = /\|\s*(?:xargs|while|parallel)\b/.test(part); // in quotes
    const isRead = PRINTS_PATHS.test(name) && (index < lastTaker || holdsTaker);
    const isHarmless = HARMLESS.includes(name) && !isRead && !SUBSTITUTION.test(part);
    const pieces = isScript ? piecesOf(part) : wordsOf(part).map((word) => word.replace(/^[\w.]/, './$&'));
    const attaches = pieces.some((piece) => piece.startsWith('-p'));
    if (attaches && pieces.some((piece) => DEBUGGERS.test(piece))) return true;
    const places = placesOf(pieces, part, folder, withoutLinks);
    if (places.includes('inside')) return true;
    if (!isHarmless && places.includes('near')) return true;
    if (!isHarmless && places.includes('above') && (isRead || worksOnFolders(part))) return true;
    for (const file of scriptsAmong(pieces, folder)) scripts.add(file);
    if (name !== 'cd' && name !== 'pushd') continue;
    // "cd -" goes back to a folder that may have been the home folder.
    const printed = /^[$%`]|\$\(/.test(target) ? piecesOf(part).at(-1) : undefined;
    folder = withoutLinks(resolve(folder, withHome(target === '-' ? '~' : (printed ?? target))));
    if (folder.length > MAX_PATH_LENGTH) return true;
  }
  return [...scripts].slice(0, MAX_SCRIPTS).some(namesKeys);
}

const SCRIPT = /\.(?:[cm]?[jt]s|sh|bash|zsh|fish|py|rb|pl|php|lua|ps1|r)$/i;
const MAX_SCRIPTS = 20;
const MAX_SCRIPT_BYTES = 1024 * 1024;

/** The script files that a command names, and the file that it runs. A model may have written them a moment ago. */
const scriptsAmong = (pieces: readonly string[], folder: string): string[] =>
  pieces
    .filter((piece, index) => SCRIPT.test(piece) || (index < 2 && piece.length < MAX_PATH_LENGTH))
    .slice(0, MAX_SCRIPTS)
    .map((piece) => resolve(folder, withHome(piece)));

/** Scripts use the home folder and their environment for all kinds of things, so only the folder itself counts. */
function namesKeys(script: string): boolean {
  const size = tryTo(() => statSync(script).size) ?? 0;
  if (size === 0 || size > MAX_SCRIPT_BYTES) return false;
  const text = tryTo(() => readPlainFileSync(script).toString('utf8')) ?? '';
  const code = withPlainHome(text);
  return SECRET_NAMES.test(text) || placesOf(piecesOf(code), code, dirname(script)).includes('inside');
}

const withPlainHome = (command: string): string =>
  command
    .replace(homeWrittenOut(), ' ~')
    .replace(HOME_FUNCTION, ' ~ ')
    .replace(HOME_VARIABLE, ' ~')
    .replace(SEPARATOR_AS_FOLDER, '$1/');

/** On Windows with either slash, and as "/c/Users" in Git Bash. */
function homeWrittenOut(): RegExp {
  const names = homedir()
    .split(/[\\/]/)
    .map((name) => escapeForRegExp(name).replaceAll(' ', '\\\\? '));
  const home = names.join('[\\\\/]+').replace(/^(\w):/, '(?:$1:|/$1)');
  // A row of slashes counts once, because it would take long to begin anew at each of them.
  return new RegExp(`${names[0] === '' ? '(?<![\\\\/])' : ''}${home}(?![^\\s"'\\\\/])`, 'gi');
}

/** Any variable may hold a part of the way to the data folder, as in "a=.loc; cat ~/${a}al/share". */
const withPlainVariables = (command: string): string =>
  withPlainHome(command)
    .replace(/\$\{PWD%((?:\/\*)+)\}/g, (_, names: string) => `.${upwards(names.length / 2)}`)
    .replace(/\$\{PWD(#[^}]*)\}?/g, `$1 ${ANY}`) // the end of its path
    .replace(/\$\{PWD([^\w}][^}]*)\}?/g, '$1 ~') // the beginning; quoted, it may hold other arguments
    .replace(WORKING_FOLDER, '.')
    .replace(DIRNAME_OF_IT, (way) => way + upwards(way.match(/dirname/g)?.length))
    .replace(PARENT_OF_IT, (way, more = 0) => {
      return `${way} .${upwards((way.match(/parent|pardir/g)?.length ?? 0) + Number(more))} `;
    })
    .replace(/(-execdir\s[^\n]{0,200}?\s)\.(?=\s)/g, '$1..') // where the found folder lies
    .replace(/\{[^{}\s]*\}/g, ANY)
    .replace(VARIABLE, ANY);

const worksOnFolders = (command: string): boolean =>
  WORKS_ON_FOLDERS.test(command) ||
  (MAY_WORK_ON_FOLDERS.test(command) && WITH_FOLDERS.test(command)) ||
  ASSIGNS.test(command);

/** The words of a command, without their quotes. */
const wordsOf = (command: string): string[] =>
  splitOutsideQuotes(command, WORD_ENDS).map((word) => withoutQuoting(word).trim());

/** All that may be a path in a script, also within its quotes, and what goes on behind a printed one: "$(realpath ..)/a". */
function piecesOf(command: string): string[] {
  const text = withoutQuoting(command.replace(/(?<=["'])[;\n]/g, ' '));
  return [text, text.replace(/[)`]{1,9}(?=\/)/g, '')].flatMap((one) => one.split(PIECE_ENDS)).filter(Boolean);
}

/** Where the paths in a command lie, seen from the data folder. */
function placesOf(
  all: readonly string[],
  command: string,
  folder: string,
  withoutLinks = (path: string) => path,
): Place[] {
  const { data } = appFolders();
  const pieces = new Set(all);
  if (SEARCHES_HERE.test(command)) pieces.add('.');
  const isFolderNear = placeOf(folder, data) !== 'elsewhere';
  const inHome = relative(homedir(), data);
  return [...pieces].flatMap((piece) => {
    const path = resolve(folder, withHome(piece));
    const target = withoutLinks(path);
    const places = target === path ? [] : [placeOf(target, data)];
    if (isFolderNear || /^[/~]|\.\.|^\w:/.test(piece)) places.push(placeOf(path, data));
    // A script may join the home folder and the rest of the path.
    const rest = piece.replace(HOME_ITSELF, '');
    const isBelowHome = !isAbsolute(inHome) && rest.startsWith(inHome.split(sep)[0] ?? '');
    if (isBelowHome) places.push(placeOf(resolve(homedir(), rest), data));
    return places;
  });
}

/** The beginning of a path below the home folder, which a variable may hold. */
const HOME_ITSELF = new RegExp(`^[/\\\\${ANY}]+`);

/** Asking the disk takes time, and a long command may name thousands of paths. */
const MAX_LINKS = 200;

/**
 * Follows the symbolic links of a path, up to its first wildcard: a vault may hold a link to the home folder. Looks nowhere
 * else, because a lost network drive would hold up the whole program.
 */
function createLinkReader(): (path: string) => string {
  const places = [homedir(), getVaultPath()].filter(Boolean).map((folder) => folder + sep);
  let left = MAX_LINKS;
  return (path) => {
    if (!places.some((place) => path.startsWith(place))) return path;
    if (path.length > MAX_PATH_LENGTH || left-- <= 0) return path;
    const names = path.split(sep);
    const wildcard = names.findIndex((name) => WILDCARD.test(name));
    for (let end = wildcard < 0 ? names.length : wildcard; end > 1; end--) {
      const target = tryTo(() => realpathSync(names.slice(0, end).join(sep)));
      if (target) return join(target, ...names.slice(end));
    }
    return path;
  };
}

const WILDCARD = new RegExp(`[*?[${ANY}]`);

const withHome = (path: string): string => {
  const [start = ''] = /^~[^/\\]*/.exec(path) ?? [];
  if (start === '~' || (start && start === `~${userInfo().username}`))
    return homedir() + path.slice(start.length);
  return IS_WINDOWS ? path.replace(/^\/([a-z])(?=\/|$)/i, '$1:/') : path; // Git Bash writes /c/Users
};
