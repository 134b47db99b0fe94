/*
 * Renders the path field of the project dialog with its Browse and Scan buttons. The path itself
 * belongs to the parent: typing reports through onChange, a folder from the picker through
 * onPicked, and a scan request through onScan. The mode decides which of these are available.
 */
import { FolderOpen, ScanSearch } from 'lucide-react';
import type { ProjectDialogMode } from '../../shared/hubMessages';
import { say } from '../../shared/language';
import { Button, TextField } from '../../ui';
import { useHub } from '../page/hubPage';

interface FolderRowProps {
  /**
   * In 'new' the path may be left blank and can be browsed for. 'import' adds the Scan button and
   * the Enter shortcut. 'edit' makes the field read-only and drops both buttons.
   */
  mode: ProjectDialogMode;
  path: string;
  isScanning: boolean;
  /**
   * Gets the text after one pair of enclosing quotes is removed: "C:\code\app" in quotes arrives
   * as C:\code\app. A lone opening quote or an empty pair stays as typed, because the pattern
   * needs at least one character between two quotes.
   */
  onChange: (path: string) => void;
  /**
   * Kept apart from onChange so that the parent can start a scan for a picked folder, which it
   * must not do on each keystroke.
   */
  onPicked: (path: string) => void;
  onError: (error: string) => void;
  /**
   * Carries no path; the parent scans what its form holds. Both Enter and the Scan button end up
   * here.
   */
  onScan: () => void;
}

/** The project's folder. A project that is registered keeps the one it has. */
export function FolderRow({ mode, path, isScanning, onChange, onPicked, onError, onScan }: FolderRowProps) {
  const { folders } = useHub();
  const isImport = mode === 'import';
  return (
    <div id="fieldProjPathBox" className="folder-row" data-tour-target="import-project-path-scan">
      <TextField
        id="inpProjPath"
        name="path"
        code
        label={
          <span id="lblProjPath">
            {isImport ? say('Existing Project Directory Path *') : say('Project Directory Path')}
          </span>
        }
        placeholder={
          isImport
            ? say('Browse or enter an existing project path, e.g. /Users/you/code/my-ipc-app')
            : say('Leave blank to create under the default projects directory')
        }
        note={
          isImport && (
            <span id="hintProjPath">
              {say(
                'Select an existing project folder to scan its language, build files, target binary, and peripheral compatibility. Existing source files are preserved when adding Pelm files.',
              )}
            </span>
          )
        }
        data-autofocus={isImport || undefined}
        readOnly={mode === 'edit'}
        value={path}
        // Windows copies a path in quotation marks.
        onChange={(text) => onChange(text.replace(/^"(.+)"$/, '$1'))}
        onKeyDown={(event) => {
          // Enter would send a form that the scan is about to fill.
          if (!isImport || event.key !== 'Enter') return;
          // Pressing Enter in a text field submits the surrounding form by default. Without this
          // line the same key press would start a scan and send the dialog.
          event.preventDefault();
          onScan();
        }}
      />
      {mode !== 'edit' && (
        <Button
          id="btnBrowseProjDir"
          icon={<FolderOpen />}
          tooltip={say('Open Folder Picker')}
          onClick={() => void folders.pick(onPicked, onError)}
        >
          {say('Browse…')}
        </Button>
      )}
      {isImport && (
        <Button id="btnScanExistingProj" icon={<ScanSearch />} busy={isScanning} onClick={onScan}>
          {say('Scan')}
        </Button>
      )}
    </div>
  );
}
