/*
 * Renders the folder field of the project dialog with the buttons that belong to it. The mode
 * decides its shape: 'edit' shows the path read-only and without buttons, 'import' adds a hint and
 * the scan button, and 'new' has just the folder picker. The row keeps no state: the path comes
 * from the parent, and typing, picking and scanning go back to it through callbacks.
 */
import { FolderOpen, ScanSearch } from 'lucide-react';
import type { ProjectDialogMode } from '../../../shared/hubMessages';
import { t } from '../../../shared/language';
import { Button, TextField } from '../../../ui';
import { useHub } from '../page/HubPage';

interface FolderRowProps {
  mode: ProjectDialogMode;
  path: string;
  isScanning: boolean;
  onChange: (path: string) => void;
  /**
   * Kept apart from onChange because the parent also starts a scan for a picked folder during an
   * import, whereas typing only stores the text.
   */
  onPicked: (path: string) => void;
  onError: (error: string) => void;
  /**
   * Serves the scan button and the Enter key. It passes no path, so the parent scans the one in
   * its form.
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
        label={<span id="lblProjPath">{isImport ? t('ui.b4d86de16ad5') : t('ui.d3d61b687bc5')}</span>}
        placeholder={isImport ? t('ui.57fd8325b9b5') : t('ui.c3eea06988fe')}
        note={isImport && <span id="hintProjPath">{t('ui.1b02393541a2')}</span>}
        data-autofocus={isImport || undefined}
        readOnly={mode === 'edit'}
        value={path}
        onChange={onChange}
        onKeyDown={(event) => {
          // Enter would send a form that the scan is about to fill.
          if (!isImport || event.key !== 'Enter') return;
          event.preventDefault();
          onScan();
        }}
      />
      {mode !== 'edit' && (
        <Button
          id="btnBrowseProjDir"
          icon={<FolderOpen />}
          tooltip={t('ui.261636cc1042')}
          onClick={() => void folders.pick(onPicked, onError)}
        >
          {t('ui.93c6b664dce6')}
        </Button>
      )}
      {isImport && (
        <Button id="btnScanExistingProj" icon={<ScanSearch />} busy={isScanning} onClick={onScan}>
          {t('ui.ea1c510d1ddb')}
        </Button>
      )}
    </div>
  );
}
