/*
 * Offers the work on the board's boot images: backing them up, deploying them again in groups or
 * one by one, and deploying an image from a local path. The buttons and the table below them share
 * one work object, which supplies the busy state and the progress line. The work itself is done by
 * the hub's setup object; this card chooses the arguments and the text shown meanwhile. The
 * component and path for a custom image are local state and go out when its button is pressed.
 */
import { HardDriveUpload, RotateCcw, Save } from 'lucide-react';
import { useState } from 'react';
import { say } from '../../shared/language';
import { Card, CardPart, Choice, TextField } from '../../ui';
import { useHub } from '../page/hubPage';
import { BootTable } from './BootTable';
import { useWork, WorkButton } from './useWork';

/**
 * The id is the value handed to setup.deployImage and named in the progress text, while the label
 * is only what the list shows. Changing a label is therefore harmless, but changing an id changes
 * what is asked for.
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
  // The redeploy method takes a group name from the buttons, "bootloader" or "kernel-all", and a
  // single component key from the table rows.
  const { setup } = useHub();
  // The starting value has to be one of the ids in COMPONENTS, or the choice would begin with a
  // value that none of its options has.
  const [component, setComponent] = useState('kernel');
  // Holds the path just as it was typed; the same text goes to the deployment and into its
  // progress message.
  const [file, setFile] = useState('');
  // One object for the four buttons and the table, so they report on a single line and a running
  // task also disables the table's buttons. Giving a button its own would break that link.
  const work = useWork();
  return (
    <Card>
      <CardPart className="setup-heading">
        <h2>{say('Bootloader & Linux Kernel Re-deployment and Recovery (Re-deploy & Anti-Brick Guard)')}</h2>
      </CardPart>
      <CardPart className="ui-form">
        <GuardNote />
        <div className="button-row">
          <WorkButton
            work={work}
            id="btnBootBackup"
            icon={<Save />}
            doing={say(
              'Backing up the bootloader and Linux kernel to /boot/.ipc-backup and local artifacts/boot-backup/…',
            )}
            task={() => setup.backUpBootImages()}
          >
            {say('Back Up Golden Images')}
          </WorkButton>
          <WorkButton
            work={work}
            id="btnRedeployBootloader"
            look="danger"
            icon={<RotateCcw />}
            doing={say('Re-deploying the full bootloader (tiboot3.bin + tispl.bin + u-boot.img + uEnv.txt)…')}
            task={() => setup.redeploy('bootloader')}
          >
            {say('Redeploy Bootloader (tiboot3/tispl/u-boot)')}
          </WorkButton>
          <WorkButton
            work={work}
            id="btnRedeployKernel"
            look="danger"
            icon={<RotateCcw />}
            doing={say('Re-deploying Linux kernel (Image-5.10.120) and device tree (dtb + dtbo)…')}
            task={() => setup.redeploy('kernel-all')}
          >
            {say('Redeploy Linux Kernel & DTB')}
          </WorkButton>
        </div>
        {work.line}
        <BootTable
          isBusy={work.isBusy}
          onRedeploy={(key) =>
            work.run(
              say(
                'Re-deploying {p0} (recovery checks + .staging SHA-256 verification + atomic replacement)…',
                { p0: key },
              ),
              () => setup.redeploy(key),
            )
          }
        />
        <div className="custom-image">
          <Choice
            id="selBootComp"
            label={say('Deploy Custom Image:')}
            value={component}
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
            aria-label={say('Local image path')}
            placeholder={say(
              'Local image path, e.g. artifacts/boot-backup/phyboard-am64x-alpha/k3-am642-phyboard-electra-rdk.dtb',
            )}
            value={file}
            onChange={setFile}
          />
          <WorkButton
            work={work}
            id="btnDeployCustomBoot"
            look="danger"
            icon={<HardDriveUpload />}
            doing={say('Verifying and deploying custom {p0} image ({p1})…', { p0: component, p1: file })}
            task={() => setup.deployImage(component, file)}
          >
            {say('Verify & Deploy Custom Image')}
          </WorkButton>
        </div>
      </CardPart>
    </Card>
  );
}

/** Each part of the sentence is a text of its own; the names in it stand as code. */
function GuardNote() {
  // This is wording only, so editing it changes none of the checks it describes. The spaces at the
  // edges of the texts belong to them: JSX drops the line breaks between elements, and without
  // those spaces the words would run into the bold and code parts. Translations need to keep them
  // too.
  return (
    <p className="hub-note">
      <strong>{say('5-Layer Anti-Brick Guard enabled:')}</strong>
      {say(' the target board is locked to ')}
      <strong>{say('AM6442 SR1.0 GP')}</strong>
      {say(' silicon (')}
      {say('JTAG 0x0bb3802f')}
      {say('), blocks ')}
      <strong>{say('HS-FS (am64xx-2)')}</strong>
      {say(' bootloaders and checks X.509, FIT and ARMd header magic numbers. Snapshots are made under ')}
      <code>{say('/boot/.ipc-backup/')}</code>
      {say(', and each image is verified with SHA-256 as a ')}
      <code>{say('.staging')}</code>
      {say(' file on the target before it atomically replaces the old one, followed by ')}
      <code>{say('sync')}</code>
    </p>
  );
}
