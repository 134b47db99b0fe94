import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, type ButtonProps } from './Button';

interface CopyButtonProps extends Omit<ButtonProps, 'onClick' | 'icon'> {
  text: string;
  /** What it says for a moment after the text was copied. */
  copiedLabel: string;
  copiedMs?: number;
}

/** Puts a text on the clipboard. A refusal changes nothing. */
export function CopyButton({ text, copiedLabel, copiedMs, children, ...rest }: CopyButtonProps) {
  const { isCopied, copy } = useCopy(text, copiedMs);
  return (
    <Button {...rest} icon={isCopied ? <Check /> : <Copy />} onClick={copy}>
      {isCopied ? copiedLabel : children}
    </Button>
  );
}

/** `isCopied` holds for a moment after `copy` has succeeded. */
export function useCopy(text: string, copiedMs = 1800) {
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), copiedMs);
    return () => clearTimeout(timer);
  }, [isCopied, copiedMs]);
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => {},
    );
  return { isCopied, copy };
}
