/** The QR code that connects the restaurant's phone to ZarnFood. */
export function WhatsAppCode({ image, className }: { image: string; className: string }) {
  return (
    // The background is white in the dark theme, too, because phones can't scan a QR code on a dark one.
    <span className="rounded-lg bg-[white] p-3 shadow-md">
      <img src={image} alt="WhatsApp QR Code" className={className} />
    </span>
  );
}
