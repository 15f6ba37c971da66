/*
 * Lets a person walk through folders and choose one, or create a new one on the way. A request
 * through window.folderDialog runs open, whose listing goes to show; each row calls open again
 * with its own path. The dialog ends in close, which sends back a path, or null when nothing was
 * chosen. The list in the state is the folder now in view, and the name of a new folder also
 * decides whether its form is visible.
 */
import { ChevronRight, CornerLeftUp, Folder, FolderPlus } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

import type { FolderList } from '../../../../shared/folder-list';
import { moveFocusWithArrows } from '../../lib/arrow-focus';
import { useText } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { Button } from '../ui/Button';
import { Dialog } from '../ui/Dialog';
import { Input } from '../ui/Input';

const TEXT = {
  en: {
    title: 'Choose a folder',
    up: 'Up',
    empty: 'No folders in here',
    cancel: 'Cancel',
    choose: 'Choose this folder',
    newFolder: 'New folder',
    name: 'Name of the new folder',
    create: 'Create',
    notCreated: 'This folder could not be created. Try another name or another place.',
  },
  zh: {
    title: '选择文件夹',
    up: '上一级',
    empty: '这里没有文件夹',
    cancel: '取消',
    choose: '选择此文件夹',
    newFolder: '新建文件夹',
    name: '新文件夹的名称',
    create: '创建',
    notCreated: '无法创建此文件夹，请换一个名称或位置。',
  },
};

const logger = createLogger('FolderDialog');

/** Folder picker for systems without a folder dialog; it opens by itself when the main process asks for a folder. */
export function FolderDialog() {
  const text = useText(TEXT);
  const [isOpen, setIsOpen] = useState(false);
  const [list, setList] = useState<FolderList>(); // stays while the dialog fades away
  const [newName, setNewName] = useState<string>(); // undefined while no new folder is wanted
  const [hasFailed, setHasFailed] = useState(false);
  // True while the folder in view has just been created here, which keeps the focus off the "Up"
  // row.
  const [isNew, setIsNew] = useState(false);
  const chooseButton = useRef<HTMLButtonElement>(null);

  // Every arrival in a folder passes through here, so a half-typed name and its error do not
  // follow into the next folder.
  const show = (listed: FolderList) => {
    setList(listed);
    setIsNew(false);
    changeName(undefined);
    setIsOpen(true);
  };
  // An error belongs to the name that caused it, so any change clears it. An empty string shows an
  // empty form, undefined hides it.
  const changeName = (name: string | undefined) => {
    setNewName(name);
    setHasFailed(false);
  };
  // A failed listing is only logged: the dialog keeps the folder it had, or stays closed if this
  // was the first.
  const open = (path?: string) => {
    window.folderDialog
      .list(path)
      .then(show, (error) => logger.error('The folders cannot be listed:', error));
  };
  // Does nothing where the window has no folderDialog. What onWanted returns serves as the cleanup
  // of the effect. Subscribing once is enough, because open uses only its argument and state
  // setters, which React keeps the same.
  useEffect(() => window.folderDialog?.onWanted(() => open()), []);

  // Cancelling passes null, so the main process gets an answer in that case too.
  const close = (path: string | null) => {
    // At once: the focus trap of an open dialog would take the focus from the view that the choice leads to.
    flushSync(() => setIsOpen(false));
    window.folderDialog.choose(path).catch((error) => logger.error('The choice got lost:', error));
  };
  /** Creates the folder whose name was typed. */
  const create = (then: (created: FolderList) => void) => {
    // Blanks around the name are dropped, and a name of blanks alone creates nothing.
    const name = newName?.trim();
    // The failure handler stands beside the success handler and not after it, so an error thrown
    // in the callback is not shown as a failed creation. On failure the dialog stays open with the
    // typed name.
    if (list && name) window.folderDialog.create(list.path, name).then(then, () => setHasFailed(true));
  };
  // The order matters: show resets isNew, so it has to be set afterwards. The updates reach the
  // screen together, and the new list then mounts without its "Up" row taking the focus from the
  // button.
  const showCreated = (created: FolderList) => {
    show(created);
    setIsNew(true);
    chooseButton.current?.focus(); // Enter chooses the folder that Enter has created
  };
  /** A name that was typed, but not created yet, is the folder that the person means, and not its parent. */
  const choose = () => {
    // With /a in view and "b" typed, the folder is created first and its returned path is chosen.
    // If that fails, nothing is chosen and the form shows the error.
    if (newName?.trim()) create(({ path }) => close(path));
    else if (list) close(list.path);
  };

  // The key on the list makes React build it anew for each path, so it starts scrolled to the top
  // and autoFocus works again, which it does only on mounting.
  return (
    <Dialog
      open={isOpen}
      onClose={() => close(null)}
      title={text.title}
      description={<span className="break-all">{list?.path}</span>}
      footer={
        <>
          <Button
            variant="ghost"
            className="mr-auto"
            aria-expanded={newName !== undefined}
            onClick={() => changeName(newName === undefined ? '' : undefined)}
          >
            <FolderPlus />
            {text.newFolder}
          </Button>
          <Button variant="outline" onClick={() => close(null)}>
            {text.cancel}
          </Button>
          <Button ref={chooseButton} onClick={choose}>
            {text.choose}
          </Button>
        </>
      }
    >
      {newName !== undefined && (
        <form
          onSubmit={(event) => {
            // Without this, the browser would submit the form itself and reload the page.
            event.preventDefault();
            create(showCreated);
          }}
          className="mb-3 flex flex-wrap gap-2"
        >
          <Input
            autoFocus
            className="min-w-0 flex-1"
            aria-label={text.name}
            placeholder={text.name}
            value={newName}
            onChange={(event) => changeName(event.target.value)}
          />
          <Button type="submit" variant="outline" disabled={!newName.trim()}>
            {text.create}
          </Button>
          {hasFailed && (
            <p role="alert" className="w-full text-xs text-destructive">
              {text.notCreated}
            </p>
          )}
        </form>
      )}
      <ul
        key={list?.path}
        onKeyDown={moveFocusWithArrows}
        className="flex h-80 flex-col overflow-y-auto rounded-md border p-1"
      >
        {list?.parent && (
          <FolderRow name={text.up} autoFocus={!isNew} onOpen={() => open(list.parent)}>
            <CornerLeftUp className="text-muted-foreground" />
          </FolderRow>
        )}
        {list?.folders.map(({ name, path }) => (
          <FolderRow key={path} name={name} onOpen={() => open(path)}>
            <Folder className="text-primary" />
          </FolderRow>
        ))}
        {list?.folders.length === 0 && <li className="m-auto text-sm text-faint">{text.empty}</li>}
      </ul>
    </Dialog>
  );
}

/**
 * The children are the icon in front of the name.
 */
interface FolderRowProps {
  name: string;
  autoFocus?: boolean;
  onOpen: () => void;
  children: ReactNode;
}

function FolderRow({ name, autoFocus, onOpen, children }: FolderRowProps) {
  return (
    <li>
      <button
        type="button"
        autoFocus={autoFocus}
        onClick={onOpen}
        className="flex h-8 w-full items-center gap-2.5 rounded-sm px-2 text-sm hover:bg-accent focus-visible:-outline-offset-2"
      >
        {children}
        <span className="min-w-0 flex-1 truncate text-left">{name}</span>
        <ChevronRight className="text-faint" />
      </button>
    </li>
  );
}
