/*
 * Describes the application menu as plain data that is sent to the page, which sends back the id
 * of a chosen item. MainApp looks that id up in its MenuActions, so the two are tied together by
 * name alone.
 */
import type { MenuItem, MenuTemplate } from '../contracts/channels';

/** What the items of the application menu do; the edit commands are carried out by the page itself. */
export interface MenuActions {
  quit(): void;
  openCustomerDisplay(): void;
  closeCustomerDisplay(): void;
  toggleCustomerDisplay(): void;
  showOnStartup(): void;
}

/**
 * The id is made from the command: 'undo' gives "edit-undo", which is no key of MenuActions.
 */
const edit = (label: string, accelerator: string, command: MenuItem['command']): MenuItem => ({
  id: `edit-${command}`,
  label,
  accelerator,
  command,
});

/**
 * Apart from the edit items and separators, each id must equal a method name in MenuActions; a
 * renamed id would be ignored without an error. `showsOnStartup` is read once, so a change needs a
 * new template.
 */
export function createMenuTemplate(showsOnStartup: boolean): MenuTemplate {
  return [
    { label: 'Application', items: [{ id: 'quit', label: 'Quit', accelerator: 'Command+Q' }] },
    {
      label: 'Edit',
      items: [
        edit('Undo', 'CmdOrCtrl+Z', 'undo'),
        edit('Redo', 'Shift+CmdOrCtrl+Z', 'redo'),
        { id: 'edit-separator', label: '', type: 'separator' },
        edit('Cut', 'CmdOrCtrl+X', 'cut'),
        edit('Copy', 'CmdOrCtrl+C', 'copy'),
        edit('Paste', 'CmdOrCtrl+V', 'paste'),
        edit('Select All', 'CmdOrCtrl+A', 'selectAll'),
      ],
    },
    {
      label: 'Customer Display',
      items: [
        { id: 'openCustomerDisplay', label: 'Open' },
        { id: 'closeCustomerDisplay', label: 'Close' },
        { id: 'toggleCustomerDisplay', label: 'Toggle Full Screen' },
        { id: 'display-separator', label: '', type: 'separator' },
        { id: 'showOnStartup', label: 'Show on Startup', type: 'checkbox', checked: showsOnStartup },
      ],
    },
  ];
}
