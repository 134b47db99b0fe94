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
export function CopyButton({ text, copiedLabel, copiedMs = 1800, children, ...rest }: CopyButtonProps) {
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
  return (
    <Button {...rest} icon={isCopied ? <Check /> : <Copy />} onClick={copy}>
      {isCopied ? copiedLabel : children}
    </Button>
  );
}
