/** Something is wrong with one of the workbench's own files, and it goes on as best it can. */
export interface FileProblem {
  kind:
    | 'workspaceUnsaved'
    | 'workspaceSetAside'
    | 'workspaceRepaired'
    | 'settings'
    | 'settingsReplaced'
    | 'quickActions'
    | 'quickActionsReplaced';
  /** The file, or the copy that was kept of it. */
  path: string;
  reason: string;
}
