/*
 * Shows the board's boot images and lets people save them, put them back, or deploy a file of
 * their own for one component. Each action is handed to the same run from useWork, so the buttons
 * here and those in the table share one isBusy and one line of output. The work itself is done by
 * the hub's setup object; this card only supplies the component key and the file. BootTable reads
 * its data from an atom and gets from here just the busy flag and the redeploy callback.
 */
import { useAtomValue } from 'jotai';
import { HardDriveUpload, RotateCcw, Save } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import { Card, CardPart, Choice, TextField } from '../../../ui';
import { useHub } from '../page/HubPage';
import { BoardButton } from './BoardButton';
import { boardLinkGapAtom } from './BoardSetup';
import { BootTable } from './BootTable';
import { useWork } from './useWork';

/**
 * Each id is what setup.deployImage receives, and each label is what the list shows: picking
 * "tispl (tispl.bin)" sends 'tispl'. The entries appear in this order, and 'kernel' has to stay
 * among them because it is the initial choice.
 */
const COMPONENTS: [id: string, label: string][] = [
  ['kernel', 'kernel (Image-5.10.120 → /boot/Image)'],
  ['dtb', 'dtb (k3-am642-phyboard-electra-rdk.dtb)'],
  ['tiboot3', 'tiboot3 (tiboot3.bin · SR1.0 GP only)'],
  ['tispl', 'tispl (tispl.bin)'],
  ['u-boot', 'u-boot (u-boot.img)'],
  ['uenv', 'uenv (uEnv.txt)'],
  ['dtbo-pcie', 'dtbo-pcie (pcie-usb2.dtbo)'],
  ['dtbo-uart3', 'dtbo-uart3 (x27-uart3-spi1.dtbo)'],
];

/** The board's boot images: their state, their saved copies, and the way back to them. */
export function BootCard() {
  const { setup } = useHub();
  // The atom holds undefined when there is no gap, so the test is against undefined and not for a
  // truthy value.
  const hasGap = useAtomValue(boardLinkGapAtom) !== undefined;
  const [component, setComponent] = useState('kernel');
  const [file, setFile] = useState('');
  // A single run serves the whole card, so isBusy disables the rows of the table too and keeps a
  // second write to the boot images from being started here meanwhile.
  const { isBusy, line, run } = useWork();
  // The two redeploy buttons name groups, 'bootloader' and 'kernel-all', while a table row names a
  // single component: the row with key 'dtb' leads to setup.redeploy('dtb'). The custom deploy
  // takes the component and file as they stand at the click.
  return (
    <Card>
      <CardPart className="setup-heading">
        <h2>{t('ui.608110054f7c')}</h2>
      </CardPart>
      <CardPart className="ui-form">
        <GuardNote />
        <div className="button-row">
          <BoardButton
            id="btnBootBackup"
            icon={<Save />}
            disabled={isBusy}
            onClick={() => run(t('ui.d86deaa46407'), () => setup.backUpBootImages())}
          >
            {t('ui.c88f36345788')}
          </BoardButton>
          <BoardButton
            id="btnRedeployBootloader"
            look="danger"
            icon={<RotateCcw />}
            disabled={isBusy}
            onClick={() => run(t('ui.c016d15ffd8e'), () => setup.redeploy('bootloader'))}
          >
            {t('ui.10b20620c07e')}
          </BoardButton>
          <BoardButton
            id="btnRedeployKernel"
            look="danger"
            icon={<RotateCcw />}
            disabled={isBusy}
            onClick={() => run(t('ui.61a993624a36'), () => setup.redeploy('kernel-all'))}
          >
            {t('ui.9bd21041785a')}
          </BoardButton>
        </div>
        {line}
        <BootTable
          isBusy={isBusy}
          onRedeploy={(key) => run(t('ui.d7cfdd836d76', { p0: key }), () => setup.redeploy(key))}
        />
        <div className="custom-image">
          <Choice
            id="selBootComp"
            label={t('ui.22d579d3140d')}
            value={component}
            disabled={hasGap}
            onChange={setComponent}
          >
            {COMPONENTS.map(([id, label]) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </Choice>
          <TextField
            id="inpBootFile"
            code
            aria-label={t('ui.c11c9b47b435')}
            placeholder={t('ui.ca1ecba7d393')}
            value={file}
            disabled={hasGap}
            onChange={setFile}
          />
          <BoardButton
            id="btnDeployCustomBoot"
            look="danger"
            icon={<HardDriveUpload />}
            disabled={isBusy}
            onClick={() =>
              run(t('ui.1f127f2292b3', { p0: component, p1: file }), () => setup.deployImage(component, file))
            }
          >
            {t('ui.d25f65c210e1')}
          </BoardButton>
        </div>
      </CardPart>
    </Card>
  );
}

/** Each part of the sentence is a text of its own; the names in it stand as code. */
function GuardNote() {
  // The order of the parts is fixed for every language, so translations must fit around the strong
  // and code pieces. JSX drops the line breaks between them, which means that any space between
  // two parts has to come from the texts or the styling.
  return (
    <p className="hub-note">
      <strong>{t('ui.cf74cd63611b')}</strong>
      {t('ui.883adabb188a')}
      <strong>{t('ui.d1de762c1f45')}</strong>
      {t('ui.8b2e27a1637e')}
      {t('ui.f391886d8123')}
      {t('ui.550254ec23c5')}
      <strong>{t('ui.24fe2c14b150')}</strong>
      {t('ui.965cb61afdaa')}
      <code>{t('ui.7eb50ae6b5c1')}</code>
      {t('ui.13c19d467f9c')}
      <code>{t('ui.e6573ee8f265')}</code>
      {t('ui.615cdf226274')}
      <code>{t('ui.75c75efe327a')}</code>
    </p>
  );
}
