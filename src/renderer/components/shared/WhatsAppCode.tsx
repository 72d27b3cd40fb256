/** The code that pairs the restaurant's phone. */
export function WhatsAppCode({ image, className }: { image: string; className: string }) {
  return (
    // White in every theme: phones read nothing else.
    <span className="rounded-lg bg-[white] p-3 shadow-md">
      <img src={image} alt="WhatsApp QR Code" className={className} />
    </span>
  );
}
