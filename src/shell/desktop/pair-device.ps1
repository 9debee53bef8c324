# Says "paired", "unpaired" or "missing" of the Bluetooth device with this address, or why it refused. With "pair" as the
# second argument, Windows registers one that it doesn't know yet. (Plain letters only: Windows PowerShell reads no others.)
param([Parameter(Mandatory)][ValidatePattern('^[0-9A-Fa-f]{12}$')][string]$Address, [string]$Order)
$ErrorActionPreference = 'Stop'

# PowerShell can't listen to Windows' own events, and the device's question must be answered.
$source = @'
using System;
using Windows.Devices.Bluetooth;
using Windows.Devices.Enumeration;
using Windows.Foundation;

public static class Registration {
  static T Wait<T>(IAsyncOperation<T> operation, int seconds) {
    var task = operation.AsTask();
    if (!task.Wait(TimeSpan.FromSeconds(seconds))) throw new TimeoutException();
    return task.Result;
  }

  public static string Run(string address, bool mayPair) {
    var device = Wait(BluetoothLEDevice.FromBluetoothAddressAsync(Convert.ToUInt64(address, 16)), 15);
    if (device == null) return "missing";
    var pairing = device.DeviceInformation.Pairing;
    if (pairing.IsPaired) return "paired";
    if (!mayPair) return "unpaired";
    pairing.Custom.PairingRequested += (sender, request) => request.Accept();
    var status = Wait(pairing.Custom.PairAsync(DevicePairingKinds.ConfirmOnly), 60).Status;
    var isPaired = status == DevicePairingResultStatus.Paired || status == DevicePairingResultStatus.AlreadyPaired;
    return isPaired ? "paired" : status.ToString();
  }
}
'@
$windows = "$env:windir\System32\WinMetadata"
Add-Type -TypeDefinition $source -ReferencedAssemblies @(
  'System.Runtime.WindowsRuntime'
  'System.Runtime, Version=4.0.0.0, Culture=neutral, PublicKeyToken=b03f5f7f11d50a3a'
  'System.Runtime.InteropServices.WindowsRuntime, Version=4.0.0.0, Culture=neutral, PublicKeyToken=b03f5f7f11d50a3a'
  "$windows\Windows.Foundation.winmd"
  "$windows\Windows.Devices.winmd"
)
[Console]::Write([Registration]::Run($Address, $Order -eq 'pair'))
